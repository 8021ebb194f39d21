// Renders the views that features have registered. `React.lazy` isn't used, because React delays suspended views by 300
// ms while ours load in a few.
import { type ComponentType, useEffect, useState } from 'react';
import { LateSpinner } from '#ui/kit/controls/progress.tsx';
import { endEarlyDrop, useEarlyDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { FailureBoundary, type FailureForm } from './failure-boundary.tsx';
import type { Load, Part, Slots, View } from './feature.ts';
import { registered, useRegistered } from './register.ts';

const loaded = new WeakMap<Load<unknown>, unknown>();

/** Loads a view in advance, so that it renders without a delay. */
export async function preload(view: Load<unknown>): Promise<void> {
  if (!loaded.has(view)) loaded.set(view, await view());
}

/** Loads the parts of slots in advance, because a part that arrives late moves the buttons around it. */
export async function preloadSlots(...names: readonly (keyof Slots)[]): Promise<void> {
  const parts = registered('parts').filter(({ slot }) => names.includes(slot));
  // A view that fails to load shows its own error message.
  await Promise.allSettled(parts.map(({ view }) => preload(view)));
}

function ComingScreen() {
  useEarlyDrop();
  return <LateSpinner />;
}

interface LoadedViewProps<Props> {
  view: View<Props>;
  props: Props;
  /** The view fills the whole page, which would otherwise be dark while it loads. */
  isScreen: boolean;
}

function LoadedView<Props extends object>({ view, props, isScreen }: LoadedViewProps<Props>) {
  const [outcome, setOutcome] = useState<{ error?: unknown }>({});
  const Loaded = loaded.get(view) as ComponentType<Props> | undefined;
  const isThere = Loaded !== undefined;
  useEffect(() => {
    if (isThere) return isScreen ? endEarlyDrop() : undefined;
    preload(view).then(
      () => setOutcome({}),
      (error) => setOutcome({ error }),
    );
  }, [view, isThere, isScreen]);
  if ('error' in outcome) throw outcome.error;
  if (Loaded) return <Loaded {...props} />;
  return isScreen ? <ComingScreen /> : null;
}

interface PlacedProps<Props> {
  id: string;
  view: View<Props>;
  props: Props;
  failure: FailureForm;
}

export function Placed<Props extends object>({ id, view, props, failure }: PlacedProps<Props>) {
  return (
    <FailureBoundary key={id} name={id} form={failure}>
      <LoadedView view={view} props={props} isScreen={failure === 'screen' || failure === 'panel'} />
    </FailureBoundary>
  );
}

/**
 * Whether the views that a component begins with have loaded, or can't. A view that came later would move the others.
 */
export function useLoaded(views: readonly Load<unknown>[]): boolean {
  const [first] = useState(views);
  const [isDone, setDone] = useState(() => first.every((view) => loaded.has(view)));
  useEffect(() => {
    if (!isDone) void Promise.allSettled(first.map(preload)).then(() => setDone(true));
  }, [first, isDone]);
  return isDone;
}

interface PartsProps<Props> {
  parts: readonly Part<Props>[];
  props: Props;
  failure: FailureForm;
}

export function Parts<Props extends object>({ parts, props, failure }: PartsProps<Props>) {
  return parts.map(({ id, view }) => <Placed key={id} id={id} view={view} props={props} failure={failure} />);
}

interface SlotProps<Name extends keyof Slots> {
  name: Name;
  props: Slots[Name];
  failure?: FailureForm;
}

export function Slot<Name extends keyof Slots>({ name, props, failure = 'line' }: SlotProps<Name>) {
  const parts = useRegistered('parts').filter(({ slot }) => slot === name) as Part<Slots[Name]>[];
  return <Parts parts={parts} props={props} failure={failure} />;
}
