// Tabs for the video's texts, for a selected photo or clip, and for the music. A field's `name` is the key of its text
// on the stage.

import { ArrowLeft, ArrowRight, Images, Trash2, X } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { captionKey, TEXT_LIMITS } from '#church/photo-stage/plan/photo-content.ts';
import { MAX_SHOTS, type Shot } from '#church/photo-stage/planner/arrange.ts';
import { spanOf } from '#church/photo-stage/planner/clip-span.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { durationText } from '#shared/time-text.ts';
import { useListeningEnds } from '#ui/features/sound/listening.ts';
import { MusicBrowser } from '#ui/features/sound/music-browser.tsx';
import { createMusicPicker } from '#ui/features/sound/music-picker.ts';
import { musicGenres, musicTracks } from '#ui/features/sound/music-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { FieldRow, Slider, Switch, TextField } from '#ui/kit/controls/fields.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { PanelSection, PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Player } from '../flow/player.ts';
import { TEXT_KEYS } from '../flow/recipe.ts';
import { arrangementOf, nameOf } from '../flow/state.ts';
import type { Work } from '../flow/work.ts';
import { FIELDS, MUSIC, SHOT } from '../ko-photo.ts';
import styles from './work.module.css';

/** In seconds. */
const SPAN = { shortest: 0.5, longest: 60, step: 0.1 };

interface TabProps {
  work: Work;
  player: Player;
}

/**
 * The counter stays away while the text is empty, because the empty string itself is then the
 * result of the condition and draws nothing. A text of 12 characters with a limit of 40 shows
 * 12/40. The length is in UTF-16 units, so many emoji count as two or more.
 */
function Labelled(props: { label: string; text: string; limit: number; children: ReactNode }) {
  return (
    <div className={styles.labelled}>
      <span>{props.label}</span>
      <small className="figures">{props.text && `${props.text.length}/${props.limit}`}</small>
      {props.children}
    </div>
  );
}

/**
 * The fields keep no draft of their own. Each one shows the value from the work's store and sends
 * every change straight back, so nothing has to be saved when the tab is left.
 */
export function TextsTab({ work, player }: TabProps) {
  const content = useStore(work.store, (state) => state.content);
  return (
    <div className={styles.form}>
      {TEXT_KEYS.map((key) => {
        const { label, example } = FIELDS[key];
        // Built once and spread into either control, so a property added here has to suit both
        // TextArea and TextField.
        const field = {
          label,
          name: key,
          value: content[key],
          placeholder: example,
          maxLength: TEXT_LIMITS[key],
          onFocus: () => player.showText(key),
          // The computed key limits the edit to one text: typing in the title sends an object with
          // title alone.
          onChange: (text: string) => work.edit({ [key]: text }),
        };
        return (
          <Labelled key={key} label={label} text={content[key]} limit={TEXT_LIMITS[key]}>
            {key === 'verse' ? <TextArea {...field} rows={3} /> : <TextField {...field} />}
          </Labelled>
        );
      })}
    </div>
  );
}

function ClipSettings({ work, shot: { cell, look } }: { work: Work; shot: Shot }) {
  // ShotTab draws these settings only when the look has a video, and the assertion relies on that.
  const facts = look.video!;
  // These are the values in effect, worked out from the clip's facts. The stored cell.span may be
  // absent, or may ask for more than the clip has left.
  const { start, seconds } = spanOf(facts, cell.span);
  // The second entry of each row is the span's field that its slider writes. For a clip of 20
  // seconds that starts at 15, the start can go from 0 to 19.5 and the length from 0.5 to 5. The
  // start stops half a second before the end so that the shortest length still fits, and Math.max
  // keeps its limit from going below 0 for a tiny clip.
  const rows = [
    [SHOT.start, 'start', start, 0, Math.max(0, facts.duration - SPAN.shortest)],
    [SHOT.length, 'seconds', seconds, SPAN.shortest, Math.min(SPAN.longest, facts.duration - start)],
  ] as const;
  // Remembers the wanted length, so that it returns after the start was dragged to the clip's end and back.
  const wished = { start, seconds: cell.span?.seconds ?? seconds };
  // The dragged field replaces its copy in the wished span. If 10 seconds are stored for a clip of
  // 13 and the start goes to 5, the stored span is start 5 with 10 seconds, though only 8 remain.
  // For the sound, an absent setting counts as on, since nothing but false turns it off.
  return (
    <>
      {rows.map(([label, field, value, min, max]) => (
        <FieldRow key={field} label={label}>
          <Slider
            label={label}
            value={value}
            min={min}
            max={max}
            step={SPAN.step}
            onChange={(next) => work.editCell(cell.id, { span: { ...wished, [field]: next } })}
          />
          <output className="figures">{durationText(value)}</output>
        </FieldRow>
      ))}
      {facts.hasAudio ? (
        <FieldRow label={SHOT.sound}>
          <Switch
            label={SHOT.sound}
            on={cell.sound !== false}
            onToggle={(sound) => work.editCell(cell.id, { sound })}
          />
        </FieldRow>
      ) : (
        <p className={styles.note}>{SHOT.silent}</p>
      )}
    </>
  );
}

export function ShotTab({ work, player }: TabProps) {
  const { shown, aside } = useStore(work.store, arrangementOf);
  // With nothing picked, or when the picked file has no look any more, this finds nothing and the
  // tab shows its hint instead.
  const look = useStore(work.store, ({ looks, picked }) => looks.find(({ file }) => file === picked));
  if (!look)
    return <PanelState kind="empty" icon={<Images size={28} />} title={SHOT.none} text={SHOT.noneHint} />;

  const id = look.file;
  // A picked photo that was left out of the film isn't in shown, so the place is -1 and the shot
  // is undefined. That one value hides the arrows, the caption and the clip settings, and brings
  // up the note that explains why the photo is left out.
  const place = shown.findIndex(({ cell }) => cell.id === id);
  const shot = shown[place];
  // Set when the photo was left out for its likeness to another one. The note then names that
  // other photo and the button to take this one in appears; without it the note speaks of the
  // limit.
  const like = aside.find(({ cell }) => cell.id === id)?.like;
  // A move is expressed by the id of the neighbour whose place is wanted. At either end the caller
  // passes the shot itself, so the button stays where it is and a click asks for the place that
  // the shot already has.
  const mover = (label: string, icon: ReactNode, other: Shot | undefined) =>
    other && (
      <IconButton kind="plain" label={label} icon={icon} onClick={() => work.move(id, other.cell.id)} />
    );
  // The counter and the field both need a string, also when there is no caption or no shot.
  const caption = shot?.cell.caption ?? '';
  return (
    <div className={styles.form}>
      <img className={styles.shot} src={mediaSrc(look.thumbUrl)} alt="" draggable={false} />
      <div className={styles.line}>
        <strong title={id}>{nameOf(id)}</strong>
        {shot && mover(SHOT.earlier, <ArrowLeft size={15} />, shown[place - 1] ?? shot)}
        {shot && mover(SHOT.later, <ArrowRight size={15} />, shown[place + 1] ?? shot)}
        <Button icon={<Trash2 size={15} />} onClick={() => work.remove(id)}>
          {SHOT.remove}
        </Button>
      </div>
      {shot && (
        <Labelled label={SHOT.caption} text={caption} limit={TEXT_LIMITS.caption}>
          <TextField
            label={SHOT.caption}
            name={captionKey(id)}
            value={caption}
            maxLength={TEXT_LIMITS.caption}
            onFocus={() => player.showMedia(id)}
            onChange={(text) => work.editCell(id, { caption: text })}
          />
        </Labelled>
      )}
      {shot && look.video && <ClipSettings work={work} shot={shot} />}
      {!shot && <p className={styles.note}>{like ? SHOT.twin(nameOf(like)) : SHOT.beyond(MAX_SHOTS)}</p>}
      {like && <Button onClick={() => work.editCell(id, { kept: true })}>{SHOT.takeBack}</Button>}
    </div>
  );
}

export function MusicTab({ work }: TabProps) {
  const tracks = useStore(musicTracks, (list) => list);
  const bgmId = useStore(work.store, ({ content }) => content.bgmId);
  const isOnBeat = useStore(work.store, ({ beats }) => beats !== null);
  // The initializer makes one picker for as long as the tab is mounted. It gets chooseMusic as a
  // bare function, so that must work without being called on the work.
  const [picker] = useState(() => createMusicPicker(work.chooseMusic));
  const error = useStore(picker.state, (state) => state.error);
  useListeningEnds();
  // The tracks are reloaded each time the tab opens, so that the list is up to date. The returned
  // drop is the effect's cleanup and runs when the tab goes away.
  useEffect(() => {
    void musicTracks.reload();
    musicGenres.ensure();
    return picker.drop;
  }, [picker]);
  // Passes a picker's error on as a failed notice of the work. The void matters, because React
  // would take any other returned value for a cleanup.
  useEffect(() => void (error && work.tell({ text: error, failed: true })), [work, error]);
  // The list may not hold the chosen track, for example before it has loaded. The id is then shown
  // in place of the label.
  const chosen = tracks.find(({ id }) => id === bgmId);
  return (
    <>
      <PanelSection title={MUSIC.title} aside={isOnBeat && MUSIC.onBeat}>
        <div className={styles.line}>
          {bgmId ? <strong>{chosen?.label ?? bgmId}</strong> : <p className={styles.note}>{MUSIC.none}</p>}
          {bgmId && (
            <IconButton label={MUSIC.remove} icon={<X size={15} />} onClick={() => work.chooseMusic(null)} />
          )}
        </div>
      </PanelSection>
      <MusicBrowser
        tracks={tracks}
        currentId={bgmId ?? undefined}
        picker={picker}
        say={(text, options) => work.tell({ text, failed: options?.tone === 'fail' })}
      />
    </>
  );
}
