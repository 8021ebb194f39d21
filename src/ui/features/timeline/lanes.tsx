// The lanes that features have registered, and their grips beside them.
import { memo, type ReactNode } from 'react';
import { useEditor } from '#ui/editor/editor-store.ts';
import type { Lane } from '#ui/places/feature.ts';
import { Placed } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import styles from './timeline.module.css';

function LaneRow({ lane, className, children }: { lane: Lane; className?: string; children: ReactNode }) {
  const height = useEditor((state) => (typeof lane.height === 'number' ? lane.height : lane.height(state)));
  if (height === 0) return null;
  return (
    <div className={className} style={{ height }}>
      {children}
    </div>
  );
}

export function Lanes(props: LaneProps) {
  return useRegistered('lanes').map((lane) => (
    <LaneRow key={lane.id} lane={lane} className={styles.lane}>
      <Placed id={lane.id} view={lane.view} props={props} failure="line" />
    </LaneRow>
  ));
}

export const LaneGrips = memo(function LaneGrips() {
  return (
    <div className={styles.grips}>
      {useRegistered('lanes').map((lane) => (
        <LaneRow key={lane.id} lane={lane} className={styles.grip}>
          <span>{lane.name}</span>
          {lane.grip && <Placed id={lane.id} view={lane.grip} props={{}} failure="none" />}
        </LaneRow>
      ))}
    </div>
  );
});
