// What the sections of the tab share: the cut that is shown, and which finders this application has.
import { useEffect } from 'react';
import type { Segment } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { useClip } from '#ui/editor/editor-store.ts';
import { momentAt, usePlayhead } from '#ui/editor/playhead.ts';
import { createStore, useStore } from '#ui/kit/store.ts';

/** The cut under the playhead. */
export function useShownCut(): Segment | undefined {
  const clip = useClip();
  const cutId = usePlayhead(({ seconds }) => momentAt(clip, seconds).segmentId);
  return clip.segments.find(({ id }) => id === cutId);
}

const NO_SOURCE = { projectId: '', videoPath: '' };

/** Requests that ask for nothing. A channel that is there refuses them; one that is off says so. */
const PROBES = {
  faces: () => qxDesktop!.shorts.faces.analyze({ ...NO_SOURCE, segments: [] }),
};
type Service = keyof typeof PROBES;

const offered = createStore<Partial<Record<Service, boolean>>>({});

export function useOffered(service: Service): boolean {
  useEffect(() => {
    if (!globalThis.qxDesktop || service in offered.get()) return;
    PROBES[service]().then(
      (answer) => offered.set({ [service]: asRecord(answer)?.reason !== 'unavailable' }),
      () => {},
    );
  }, [service]);
  return useStore(offered, (state) => state[service] === true);
}
