// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { type ScaleControl, TRACK_END_PX, TRACK_PAD_PX, useScale } from './use-scale.ts';

const clip = sampleProject.clips[0]!;
const axis = timelineAxis(clip, 'output');
/**
 * Replaced with every render of `View`, so the test always reads the latest scale and callbacks.
 */
let control!: ScaleControl;

/**
 * The inner element is required, because the hook reads the track's shift from the scroller's
 * first child.
 */
function View() {
  control = useScale(axis, 60, clip.id);
  return (
    <div ref={control.scroller}>
      <div />
    </div>
  );
}

afterEach(() => void vi.unstubAllGlobals());

test('the whole clip fills the view, also when another size or another turn of the wheel comes before the last was drawn', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // Receives the hook's own listener, so that the test can report a new size by hand.
  let resized = () => {};
  const observer = class {
    constructor(listener: () => void) {
      resized = listener;
    }
    observe() {}
    disconnect() {}
  };
  vi.stubGlobal('ResizeObserver', observer);
  let width = 1000;
  // jsdom calculates no layout, so without this the width would be 0 and no zoom could be fitted.
  vi.spyOn(Element.prototype, 'clientWidth', 'get').mockImplementation(() => width);

  const length = axis.spans.at(-1)!.axisEnd;
  const root = createRoot(document.createElement('div'));
  await act(() => root.render(<View />));
  const whole = () => (width - TRACK_PAD_PX - TRACK_END_PX) / length;
  expect(control.scale.pxPerSecond).toBeCloseTo(whole(), 1);

  // Both sizes arrive before a render, so the zoom for 400 px is still pending when the one for
  // 1000 px is requested. The last must win.
  await act(() => {
    width = 400;
    resized();
    width = 1000;
    resized();
  });
  expect(control.scale.pxPerSecond).toBeCloseTo(whole(), 1);

  // The second turn must build on the first, 1.2 × 1.2 = 1.44. Starting from the drawn zoom would
  // end at 1.2.
  await act(() => {
    control.zoomBy(1.2, 0);
    control.zoomBy(1.2, 0);
  });
  expect(control.scale.pxPerSecond).toBeCloseTo(whole() * 1.44, 0);
  await act(() => root.unmount());
});
