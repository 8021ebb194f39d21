import { Download } from 'lucide-react';
import { useState } from 'react';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { MAX_OUTRO_CHARS } from '#shared/project/editor-limits.ts';
import type { Outro } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { openClipId, setTitle, useDesign } from '#ui/editor/looks/edit-look.ts';
import { FrameStill } from '#ui/editor/looks/frame-still.tsx';
import { STILL_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { isTitleShown } from '#ui/editor/looks/title-looks.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { ThumbnailButton } from '#ui/features/library/pickers.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Switch } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { CARD_TEXTS } from './ko-clip.ts';
import { LookText } from './look-text.tsx';

/** `save` returns whether a file was written, because the user may close the save dialog. */
function SaveButton({ name, save }: { name: string; save: (payload: RenderPayload) => Promise<boolean> }) {
  const [busy, setBusy] = useState(false);
  const run = async () => {
    const payload = buildPayload(editor.get().project, openClipId());
    if (!payload) return;
    setBusy(true);
    try {
      if (await save(payload)) editor.say(CARD_TEXTS.saved);
    } catch (error) {
      editor.say(errorText(error) ?? CARD_TEXTS.unsaved, { tone: 'fail' });
    } finally {
      setBusy(false);
    }
  };
  return (
    <Button icon={<Download size={15} />} busy={busy} onClick={run}>
      {name}
    </Button>
  );
}

export function CoverSection() {
  const { title } = useDesign();
  const isOn = title?.mode === 'intro';
  return (
    <PanelSection
      title={CARD_TEXTS.cover}
      aside={
        <>
          {CARD_TEXTS.where.cover}
          <Switch
            label={CARD_TEXTS.cover}
            on={isOn}
            onToggle={(on) => setTitle({ mode: on ? 'intro' : 'fixed' })}
          />
        </>
      }
    >
      <FrameStill kind="cover" lacks={!isTitleShown(title) && STILL_TEXTS.noTitle}>
        <p>
          {isOn ? CARD_TEXTS.coverOn : CARD_TEXTS.coverOff} {CARD_TEXTS.coverNote}
        </p>
        <Button onClick={() => editor.openTab('title')}>{CARD_TEXTS.toTitle}</Button>
        <SaveButton
          name={CARD_TEXTS.saveCover}
          save={async (payload) => !(await qxDesktop!.shorts.saveCoverImage(payload)).canceled}
        />
      </FrameStill>
    </PanelSection>
  );
}

const outroCommand = (outro: Patch<Outro>): EditCommand => ({
  type: 'set-outro',
  clipId: openClipId(),
  outro,
});

export function EndingSection() {
  const { outro, brand } = useDesign();
  const { enabled = false, message, contact, accentColor = 'yellow' } = outro ?? {};
  const hasWords = Boolean(message?.trim() || contact?.trim() || brand?.name?.trim());
  // A card without text isn't drawn, so switching it on also fills in a text.
  const toggle = (on: boolean) =>
    editor.dispatch(
      outroCommand({ enabled: on, ...(on && !hasWords && { message: CARD_TEXTS.firstMessage }) }),
    );
  return (
    <PanelSection title={CARD_TEXTS.ending} aside={CARD_TEXTS.where.ending} on={enabled} onToggle={toggle}>
      {enabled ? (
        <FrameStill kind="ending" lacks={!hasWords && CARD_TEXTS.noEnding}>
          <LookText
            label={CARD_TEXTS.message}
            value={message}
            maxLength={MAX_OUTRO_CHARS}
            commandFor={(text) => outroCommand({ message: text })}
          />
          <LookText
            label={CARD_TEXTS.contact}
            value={contact}
            maxLength={MAX_OUTRO_CHARS}
            commandFor={(text) => outroCommand({ contact: text })}
          />
          {/* The channel's name is all that has this colour. */}
          {brand?.name?.trim() && (
            <LookRow label={CARD_TEXTS.accent}>
              <ColorButton
                label={CARD_TEXTS.accent}
                value={accentColor}
                name="ending-accent"
                commandFor={(color) => outroCommand({ accentColor: color })}
              />
            </LookRow>
          )}
        </FrameStill>
      ) : (
        <p>{CARD_TEXTS.endingOff}</p>
      )}
    </PanelSection>
  );
}

export function ThumbnailSection() {
  const { thumbnail, title } = useDesign();
  const hasPicture = thumbnail?.imagePath !== undefined;
  const usesPicture = hasPicture && thumbnail.enabled;
  return (
    <PanelSection
      title={CARD_TEXTS.thumbnail}
      aside={
        <>
          {CARD_TEXTS.where.thumbnail}
          {hasPicture && (
            <Switch
              label={CARD_TEXTS.ownPicture}
              on={usesPicture}
              onToggle={(enabled) =>
                editor.dispatch({ type: 'set-thumbnail', clipId: openClipId(), enabled })
              }
            />
          )}
        </>
      }
    >
      <FrameStill kind="thumbnail">
        <p>
          {CARD_TEXTS.thumbnailOf[usesPicture ? 'picture' : isTitleShown(title) ? 'title' : 'scene']}{' '}
          {CARD_TEXTS.thumbnailNote}
        </p>
        <ThumbnailButton />
        <SaveButton
          name={CARD_TEXTS.saveThumbnail}
          save={async (payload) => (await qxDesktop!.shorts.exportThumbnail(payload)).ok}
        />
      </FrameStill>
    </PanelSection>
  );
}
