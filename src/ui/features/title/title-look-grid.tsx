import { useState } from 'react';
import type { TitleBlock } from '#shared/project/project-types.ts';
import { setTitle } from '#ui/editor/looks/edit-look.ts';
import { TITLE_LOOK_NAMES, TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { TITLE_LOOKS, type TitleLook, type TitleLookId, titleLookOf } from '#ui/editor/looks/title-looks.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { installFont, isInstalled, useFontShelf } from '#ui/features/fonts/font-shelf.ts';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';

const SHOWN_LOOKS = 6;

export function TitleLookCards({
  activeId,
  onPick,
}: {
  activeId: TitleLookId | null;
  onPick(look: TitleLook): void;
}) {
  const { installingId } = useFontShelf();
  const cards = TITLE_LOOKS.map(({ id, font }) => ({
    id,
    name: font?.id === installingId ? TITLE_TEXTS.fetchingFont : TITLE_LOOK_NAMES[id],
  }));
  return (
    <LookGrid
      label={TITLE_TEXTS.looks}
      cards={cards}
      activeId={activeId}
      first={SHOWN_LOOKS}
      aspect={16 / 9}
      picture={(id) => <img src={`./looks/titles/${id}.webp`} alt="" draggable={false} />}
      onPick={(id) => onPick(TITLE_LOOKS.find((look) => look.id === id)!)}
    />
  );
}

/** Some looks download their font when they are first chosen. */
export function TitleLookGrid({ title }: { title: TitleBlock }) {
  const [failure, setFailure] = useState<string | null>(null);

  const pickTitleLook = async ({ patch, font }: TitleLook) => {
    setFailure(null);
    if (!font || isInstalled(font.family)) return setTitle({ ...patch, fontFamily: font?.family });
    const clipId = editor.get().clip?.id;
    const installed = await installFont(font.id);
    if ('failure' in installed) setFailure(installed.failure);
    // The user may have opened another clip or chosen another look meanwhile.
    const { clip } = editor.get();
    if (clip?.id !== clipId || titleLookOf(clip?.design.title ?? title) !== titleLookOf(title)) return;
    setTitle({ ...patch, fontFamily: 'family' in installed ? installed.family : null });
  };
  return (
    <>
      <TitleLookCards activeId={titleLookOf(title)} onPick={pickTitleLook} />
      <OutcomeLine outcome={failure ? { text: failure, failed: true } : null} />
    </>
  );
}
