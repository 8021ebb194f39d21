import { useState } from 'react';
import { sourceMeasures } from '#editing/proposals/new-project.ts';
import { SOURCE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';

/** Another copy of the same video may differ in length by this many seconds. */
const SAME_LENGTH_SECONDS = 1;

/** Lets the user locate the project's video. Returns an error message if the chosen file doesn't fit. */
async function findSource(): Promise<string | null> {
  const { id, source } = editor.get().project;
  const picked = await qxDesktop!.shorts.selectVideo();
  if (picked.canceled || !source) return null;
  const { path, playbackUrl, mediaInfo } = picked.file;
  const { durationSeconds, width, height } = sourceMeasures(mediaInfo);
  if (Math.abs(durationSeconds - source.durationSeconds) > SAME_LENGTH_SECONDS) return SOURCE_TEXTS.other;
  const answer = await qxDesktop!.project.fingerprint({ path });
  const fingerprint = 'fingerprint' in answer ? answer.fingerprint : '';
  if (editor.get().project.id === id)
    editor.amend({
      type: 'set-source',
      source: {
        ...source,
        path,
        playbackUrl,
        durationSeconds,
        width,
        height,
        fingerprint,
      },
    });
  return null;
}

export function MissingSource() {
  const [busy, setBusy] = useState(false);
  const find = async () => {
    setBusy(true);
    const wrong = await findSource().catch((error) => rejectionText(error));
    setBusy(false);
    if (wrong) editor.say(wrong, { tone: 'fail' });
  };
  return busy ? (
    <PanelState kind="loading" title={SOURCE_TEXTS.finding} />
  ) : (
    <PanelState
      kind="failed"
      title={SOURCE_TEXTS.missing}
      text={SOURCE_TEXTS.missingNext}
      action={{ label: SOURCE_TEXTS.find, onClick: () => void find() }}
    />
  );
}
