// A form with a name and a role for each person in the clip, and one button that adds all name tags.
import { Plus, UserRound } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { stageAvoidBoxes } from '#editing/layers/avoid-boxes.ts';
import {
  anchorCutIndex,
  type NameCard,
  nameTagLayers,
  type PersonCandidate,
  peopleCandidates,
  personRows,
  waitsForTag,
} from '#editing/layers/name-tags.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { MAX_MOTION_LINE, MOTION_GROUPS, normalizeMotionTheme } from '#motion/catalogue.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import { type Clip, MAX_LAYERS, newId, type PersonSeed } from '#shared/project/project-types.ts';
import { layersOf } from '#ui/editor/layers/layer-actions.ts';
import { playheadOutput } from '#ui/editor/layers/spread-layer.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import shared from '#ui/features/elements/elements.module.css';
import { showEntered, whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { panelView } from '#ui/features/elements/panel-view.ts';
import { stageDocument } from '#ui/features/elements/stage-facts.ts';
import { faceOnFrame } from '#ui/features/stage/picture/face-on-frame.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import type { PersonSpot } from '#vision/requests.ts';
import { TAG_TEXTS } from './ko-motions.ts';
import { CardArea, MotionGrid, motionCard } from './motion-cards.tsx';
import styles from './motions.module.css';
import { ThemeRow } from './theme-row.tsx';

/** The people who are visible together in the longest cut, with their pictures. Empty when faces can't be detected. */
function usePeople(clip: Clip): PersonSpot[] {
  const projectId = useEditor(({ project }) => project.id);
  const videoPath = useEditor(({ project }) => project.source?.path);
  const { sourceStart: start, sourceEnd: end } = clip.segments[anchorCutIndex(clip)] ?? {};
  const { rotate } = clip.design;
  const [people, setPeople] = useState<PersonSpot[]>([]);
  useEffect(() => {
    if (!videoPath || start === undefined || end === undefined) return;
    let isWanted = true;
    qxDesktop!.shorts.faces.people({ projectId, videoPath, start, end, rotate }).then(
      (answer) => isWanted && setPeople(answer.ok ? answer.people : []),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [projectId, videoPath, start, end, rotate]);
  return people;
}

/** `seed`: the face that the name was typed for. */
type TypedName = Partial<Pick<NameCard, 'name' | 'role'>> & { seed?: PersonSeed };
type Row = NameCard & { person?: PersonCandidate<Partial<PersonSpot> & PersonCandidate['face']> };

function addTags(rows: readonly Row[], look: string, theme: string): void {
  const clip = editor.get().clip!;
  const canvas = geometryFor(clip.design.aspect).renderSize;
  const { layers, cut } = nameTagLayers({
    cards: rows.map((row) => ({
      ...row,
      face: row.person && faceOnFrame(clip, clip.segments[row.person.segmentIndex], row.person.face),
    })),
    look,
    theme,
    canvas,
    end: joinedLength(clip),
    avoid: stageAvoidBoxes(stageDocument()?.captions?.textRects, canvas),
    playheadOutput: playheadOutput(clip),
    room: MAX_LAYERS - layersOf(clip).length,
    newId,
  });
  const undo = editor.dispatchAll(layers.map((layer) => ({ type: 'add-layer', clipId: clip.id, layer })));
  if (!undo) return;
  editor.say(TAG_TEXTS.added(layers.length, cut), { undo });
  panelView.set({ picker: null });
  showEntered(layers[0]!);
}

const scrollToTop = (form: HTMLElement | null) => form?.closest('[role="tabpanel"]')?.scrollTo({ top: 0 });

function ClipTags({ clip, onBack }: { clip: Clip; onBack: () => void }) {
  const spots = usePeople(clip);
  // Somebody who is never shown is looked for in every cut, which takes too long for each typed letter.
  const people = useMemo(
    () => peopleCandidates(clip, spots, (cut, face) => Boolean(faceOnFrame(clip, cut, face))),
    [clip, spots],
  );
  const [byHand, setByHand] = useState(people.length > 0 ? 0 : 1);
  const [typed, setTyped] = useState<Record<string, TypedName>>({});
  const [look, setLook] = useState(MOTION_GROUPS.names[0]!);
  const [theme, setTheme] = useState<string>(normalizeMotionTheme(null));
  const why = useEditor(whyNoLayer);
  const rows: Row[] = [
    ...personRows(people, typed),
    ...Array.from({ length: byHand }, (_, index) => ({ key: `hand${index}` })),
  ].map((row) => ({ ...row, name: typed[row.key]?.name ?? '', role: typed[row.key]?.role ?? '' }));
  const count = rows.filter(waitsForTag).length;
  return (
    <div ref={scrollToTop} className={shared.block}>
      <div className={styles.tagsHead}>
        <h4>{TAG_TEXTS.title}</h4>
        <Button kind="quiet" onClick={onBack}>
          {TAG_TEXTS.back}
        </Button>
      </div>
      <p className={shared.hint}>{people.length > 0 ? TAG_TEXTS.atFaces : TAG_TEXTS.noFaces}</p>
      {rows.map((row, index) => (
        <div key={row.key} className={styles.person}>
          <span>
            {row.person?.face.thumb ? <img src={row.person.face.thumb} alt="" /> : <UserRound size={16} />}
          </span>
          {(['name', 'role'] as const).map((field) => (
            <TextField
              key={field}
              label={TAG_TEXTS.of(index + 1, TAG_TEXTS[field])}
              placeholder={TAG_TEXTS[field]}
              maxLength={MAX_MOTION_LINE}
              value={row[field]}
              onChange={(text) => {
                const seed = typed[row.key]?.seed ?? row.person?.face;
                setTyped({ ...typed, [row.key]: { ...typed[row.key], seed, [field]: text } });
              }}
            />
          ))}
        </div>
      ))}
      <div className={styles.actions}>
        <Button kind="quiet" icon={<Plus size={14} />} onClick={() => setByHand(byHand + 1)}>
          {TAG_TEXTS.more}
        </Button>
        <Button off={why ?? (count === 0 && TAG_TEXTS.noName)} onClick={() => addTags(rows, look, theme)}>
          {TAG_TEXTS.put(count)}
        </Button>
      </div>
      <ThemeRow value={theme} onPick={setTheme} />
      <CardArea>
        <MotionGrid
          label={TAG_TEXTS.look}
          cards={MOTION_GROUPS.names.map(motionCard)}
          activeId={look}
          minWidth={104}
          onPick={setLook}
        />
      </CardArea>
    </div>
  );
}

/** Names typed for one clip's people aren't used for another clip. */
export function NameTagForm({ onBack }: { onBack: () => void }) {
  const clip = useClip();
  return <ClipTags key={clip.id} clip={clip} onBack={onBack} />;
}
