import { Search, Users } from 'lucide-react';
import { type KeyboardEvent, memo, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { clipCaptionRows } from '#editing/script/clip-caption-rows.ts';
import { MOTION_GROUPS, type MotionGroup, SET_KINDS, SET_THEMES } from '#motion/catalogue.ts';
import { MOTION_ROWS } from '#motion/rows.ts';
import { searchMotionRows, spokenQuery } from '#motion/search.ts';
import { KINDS, THEMES } from '#motion/sets/ko-rows.ts';
import { usePlayhead } from '#ui/editor/playing/playhead.ts';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { Select, TextField } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Placed } from '#ui/places/placed.tsx';
import { addMotion } from './add-motion.ts';
import { createFollowTimer } from './follow-timer.ts';
import { GROUP_NAMES, PICKER_TEXTS, TAG_TEXTS } from './ko-motions.ts';
import { CardArea, cardsIn, MotionGrid, motionCard } from './motion-cards.tsx';
import styles from './motions.module.css';

type Shown = MotionGroup | 'all';

const GROUPS = Object.keys(MOTION_GROUPS) as MotionGroup[];
const CHOICES = [
  { value: 'all' as Shown, label: PICKER_TEXTS.all },
  ...GROUPS.map((group) => ({ value: group, label: GROUP_NAMES[group] })),
];
/** At most this many results are shown for a spoken word, so that the groups below stay reachable. */
const MOST_FOLLOWED = 6;

const loadNameTags = async () => (await import('./name-tag-form.tsx')).NameTagForm;

/** The search text. It follows the caption at the playhead until the user focuses the field or types. */
function useQuery(isInField: boolean) {
  const [query, setQuery] = useState({ q: '', typed: false });
  const clip = useClip();
  const captions = useMemo(() => clipCaptionRows(clip), [clip]);
  const playing = usePlayhead((head) => head.playing);
  const said = usePlayhead(
    ({ seconds }) => captions.find(({ outStart, outEnd }) => outStart <= seconds && seconds < outEnd)?.text,
  );
  const here = useMemo(() => spokenQuery(MOTION_ROWS, said ?? ''), [said]);
  const [timer] = useState(() => createFollowTimer((q) => setQuery({ q, typed: false })));
  useEffect(() => {
    timer.update({ q: query.q, typed: query.typed || isInField, here, playing });
    return timer.dispose;
  }, [timer, query, isInField, here, playing]);
  return { ...query, type: (q: string) => setQuery({ q, typed: q.trim() !== '' }) };
}

function Heading({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.group}>
      <h4>{title}</h4>
      {children}
    </section>
  );
}

const Groups = memo(function Groups({ shown, onTags }: { shown: Shown; onTags: (isOpen: true) => void }) {
  return (shown === 'all' ? GROUPS : [shown]).map((group) => (
    <Heading key={group} title={GROUP_NAMES[group]}>
      {group === 'names' && <TagsEntry onOpen={() => onTags(true)} />}
      {group === 'set' ? (
        SET_THEMES.map((theme) => (
          <div key={theme} className={styles.set}>
            <h5>{THEMES[theme][0]}</h5>
            <MotionGrid
              label={PICKER_TEXTS.set(THEMES[theme][0])}
              cards={SET_KINDS.map((kind) => ({ id: `${kind}-${theme}`, name: KINDS[kind][0] }))}
              columns={SET_KINDS.length}
              onPick={addMotion}
            />
          </div>
        ))
      ) : (
        <MotionGrid
          label={GROUP_NAMES[group]}
          cards={MOTION_GROUPS[group].map(motionCard)}
          onPick={addMotion}
        />
      )}
    </Heading>
  ));
});

function TagsEntry({ onOpen }: { onOpen: () => void }) {
  return (
    <button type="button" className={styles.entry} aria-label={TAG_TEXTS.title} onClick={onOpen}>
      <Users size={20} data-motion="" />
      <strong>{TAG_TEXTS.title}</strong>
      <span>{TAG_TEXTS.about}</span>
    </button>
  );
}

export function MotionPicker() {
  const [isInField, setInField] = useState(false);
  const { q, typed, type } = useQuery(isInField);
  const [shown, setShown] = useState<Shown>('all');
  const [atTags, setAtTags] = useState(false);
  const whole = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const found = searchMotionRows(MOTION_ROWS, q, typed ? undefined : MOST_FOLLOWED).map(({ id }) => id);
  const toTop = () => whole.current?.closest('[role="tabpanel"]')?.scrollTo({ top: 0 });

  if (atTags) {
    const props = { onBack: () => setAtTags(false) };
    return <Placed id="name tags" view={loadNameTags} props={props} failure="line" />;
  }
  const leaveField = ({ key, nativeEvent }: KeyboardEvent) => {
    if (nativeEvent.isComposing) return;
    if (key === 'Enter' && typed && found[0]) addMotion(found[0]);
    if (key !== 'ArrowDown') return;
    nativeEvent.preventDefault();
    cardsIn(whole.current!)[0]?.focus();
  };
  return (
    <div ref={whole}>
      <div className={styles.search}>
        <TextField
          ref={field}
          label={PICKER_TEXTS.search}
          placeholder={PICKER_TEXTS.placeholder}
          icon={<Search size={14} />}
          value={typed ? q : ''}
          onChange={(text) => {
            type(text);
            toTop();
          }}
          onFocus={() => setInField(true)}
          onBlur={() => setInField(false)}
          onKeyDown={leaveField}
        />
        <Select
          label={PICKER_TEXTS.group}
          value={typed ? 'all' : shown}
          choices={CHOICES}
          onChange={(group) => {
            setShown(group);
            type('');
            toTop();
          }}
        />
      </div>
      <CardArea className={styles.groups} onLeaveTop={() => field.current?.focus()}>
        {found.length > 0 && (
          <Heading title={typed ? PICKER_TEXTS.found(found.length) : PICKER_TEXTS.spoken(q)}>
            <MotionGrid label={PICKER_TEXTS.search} cards={found.map(motionCard)} onPick={addMotion} />
            {typed && found.some((id) => MOTION_GROUPS.names.includes(id)) && (
              <TagsEntry onOpen={() => setAtTags(true)} />
            )}
          </Heading>
        )}
        {typed && found.length === 0 && (
          <PanelState kind="empty" title={PICKER_TEXTS.none} text={PICKER_TEXTS.noneHint} />
        )}
        {!typed && <Groups shown={shown} onTags={setAtTags} />}
      </CardArea>
    </div>
  );
}
