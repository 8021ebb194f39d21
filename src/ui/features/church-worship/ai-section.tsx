import { Sparkles, Undo2 } from 'lucide-react';
import { MAX_HINT_CHARS, MAX_LINE_CHARS, MAX_LINES } from '#church/worship/worship-limits.ts';
import { userKey } from '#ui/account/auth-store.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';
import { ServerLine, useServerLack } from '#ui/features/church-home/server-line.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, TextField } from '#ui/kit/controls/fields.tsx';
import { Check, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { aiLyrics, askAboutLyrics, earlierLyrics, type LyricMode, takeLyricsBack } from './ai-lyrics.ts';
import { AI, AI_FAILURES } from './ko-worship.ts';
import styles from './sheet.module.css';

const MODES = Object.entries(AI.modes).map(([value, { label }]) => ({ value: value as LyricMode, label }));

/** `texts` are the lines while they are being typed, so that no button moves when the field loses focus. */
export function AiSection({ texts }: { texts: readonly string[] }) {
  const clip = useClip();
  const clipId = clip.id;
  const isSilent = useEditor(({ project }) => project.source?.silent);
  const state = useStore(aiLyrics, (all) => all);
  const { mode, hints, focus, runningFor, failure, ordered, cameBehind } = state;
  const lack = useServerLack();
  if (lack !== null)
    return (
      <div className={styles.lack}>
        <ServerLine what={AI.what} />
      </div>
    );

  const sendsLines = mode !== 'transcribe' && texts.length > 0;
  const isTooLong = texts.length > MAX_LINES || texts.some((text) => text.length > MAX_LINE_CHARS);
  const isRunning = runningFor === clipId;
  const isComing = ordered[clipId]?.user === userKey();
  const stands =
    (isRunning && AI.running) || (isComing && AI.coming) || (cameBehind === clipId && AI.cameBehind);
  const off = (isSilent && AI.silent) || (sendsLines && isTooLong && AI.tooLong);
  const fault = off || (failure?.clipId === clipId && churchReasonText(failure.reason, AI_FAILURES));
  return (
    <PanelSection title={AI.title}>
      <Segmented
        label={AI.title}
        value={mode}
        choices={MODES}
        disabled={isRunning}
        onChange={(chosen) => aiLyrics.set({ mode: chosen, failure: null })}
      />
      {fault ? (
        <OutcomeLine outcome={{ text: fault, failed: true }} />
      ) : (
        <p className={styles.note}>{stands || AI.modes[mode].help}</p>
      )}
      {mode !== 'sync' && !sendsLines && (
        <TextField
          label={AI.hint}
          placeholder={AI.hint}
          value={hints}
          maxLength={MAX_HINT_CHARS}
          disabled={isRunning}
          onChange={(typed) => aiLyrics.set({ hints: typed })}
        />
      )}
      {mode === 'fit' && (
        <Check checked={focus} disabled={isRunning} onChange={(wanted) => aiLyrics.set({ focus: wanted })}>
          {AI.focus}
        </Check>
      )}
      <div className={styles.tools}>
        <Button
          icon={<Sparkles size={15} />}
          busy={isRunning}
          off={off || (runningFor && !isRunning && AI.busy)}
          onClick={askAboutLyrics}
        >
          {AI.run}
        </Button>
        {earlierLyrics(clip, state).length > 0 && (
          <Button
            kind="quiet"
            icon={<Undo2 size={15} />}
            off={isRunning && AI.busy}
            onClick={() => takeLyricsBack(clip)}
          >
            {AI.earlier}
          </Button>
        )}
        <small className={styles.note}>{AI.sends(mode === 'fit' && focus)}</small>
      </div>
    </PanelSection>
  );
}
