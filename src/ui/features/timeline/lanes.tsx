import { Eye, EyeOff, Lock, LockOpen } from 'lucide-react';
import { createContext, memo, type ReactNode, type RefObject, use, useEffect, useRef } from 'react';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import type { Lane } from '#ui/places/feature.ts';
import { Placed } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { LANE_TEXTS } from './ko-timeline.ts';
import styles from './timeline.module.css';

/** Height of a hidden lane, of which only the header is visible. */
const HIDDEN_PX = 20;

/** Hidden lanes by id. They leave more room for the stage; their contents remain part of the export. */
const hiddenLanes = createStore<Record<string, boolean>>({});
const useIsOff = ({ id }: Lane) => useStore(hiddenLanes, (hidden) => hidden[id] === true);

function LaneRow({ lane, className, children }: { lane: Lane; className?: string; children: ReactNode }) {
  const height = useEditor((state) => (typeof lane.height === 'number' ? lane.height : lane.height(state)));
  const off = useIsOff(lane);
  if (height === 0) return null;
  return (
    <div className={className} style={{ height: off ? HIDDEN_PX : height }} data-off={off || undefined}>
      {children}
    </div>
  );
}

/** These properties change with every step of a trim. A context keeps the rows around the lanes from rendering, too. */
const ShownProps = createContext<LaneProps | null>(null);

function LaneBody({ lane }: { lane: Lane }) {
  const props = use(ShownProps)!;
  return !useIsOff(lane) && <Placed id={lane.id} view={lane.view} props={props} failure="line" />;
}

const LaneRows = memo(function LaneRows() {
  return useRegistered('lanes').map((lane) => (
    <LaneRow key={lane.id} lane={lane} className={styles.lane}>
      <LaneBody lane={lane} />
    </LaneRow>
  ));
});

export function Lanes(props: LaneProps) {
  return (
    <ShownProps value={props}>
      <LaneRows />
    </ShownProps>
  );
}

function LaneGrip({ lane }: { lane: Lane }) {
  const { id, name, grip, lock } = lane;
  const off = useIsOff(lane);
  const isLocked = useEditor((state) => lock !== undefined && state[lock]);
  return (
    <>
      <span>{name}</span>
      {grip && <Placed id={id} view={grip} props={{}} failure="none" />}
      <IconButton
        icon={off ? <EyeOff size={12} /> : <Eye size={12} />}
        label={LANE_TEXTS.eye(name)}
        title={off ? LANE_TEXTS.show : LANE_TEXTS.hide}
        pressed={!off}
        onClick={() => hiddenLanes.set({ [id]: !off })}
      />
      {lock ? (
        <IconButton
          icon={isLocked ? <Lock size={12} /> : <LockOpen size={12} />}
          label={LANE_TEXTS[lock][isLocked ? 'on' : 'off']}
          data-lock={lock}
          pressed={isLocked}
          onClick={() => editor.lock({ [lock]: !isLocked })}
        />
      ) : (
        <i />
      )}
    </>
  );
}

/**
 * The lanes' headers. They stay beside their lanes; turning the wheel over them scrolls lanes that don't fit a low
 * window.
 */
export const LaneGrips = memo(function LaneGrips({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const grips = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const [own, lanes] = [grips.current!, scroller.current!];
    const follow = () => {
      own.scrollTop = lanes.scrollTop;
    };
    const lead = ({ deltaY }: WheelEvent) => {
      lanes.scrollTop += deltaY;
    };
    lanes.addEventListener('scroll', follow);
    own.addEventListener('wheel', lead, { passive: true });
    return () => {
      lanes.removeEventListener('scroll', follow);
      own.removeEventListener('wheel', lead);
    };
  }, [scroller]);
  return (
    <div ref={grips} className={styles.grips}>
      {useRegistered('lanes').map((lane) => (
        <LaneRow key={lane.id} lane={lane} className={styles.grip}>
          <LaneGrip lane={lane} />
        </LaneRow>
      ))}
    </div>
  );
});
