/*
 * Runs the menu templates and the font step controller against a fake window, display and menu.
 * The harness keeps the zoom factor, the window bounds and the outcome of saving in local
 * variables, which the controller reaches through the fakes and the tests change through the
 * returned functions. The tests then read the state of the controller, or the last template given
 * to `setMenu` as plain text.
 */
import { expect, test, vi } from 'vitest';
import type { MenuItem, Rect, Win } from '#platform/types.ts';
import { createFontSteps } from './font-step-controller.ts';
import { appMenuTemplate, contextMenuTemplate } from './menus.ts';

/** Returns a menu as text, with disabled items in brackets. */
const read = (items: readonly MenuItem[] = []) =>
  items
    .filter(({ visible }) => visible !== false)
    .map(({ type, label, enabled }) =>
      type === 'separator' ? '—' : enabled === false ? `(${label})` : label,
    );

function harness(display: Rect) {
  let zoom = 1;
  let listener = () => {};
  let bounds: Rect = { x: 0, y: 0, width: 1200, height: 700 };
  const win = {
    isDestroyed: () => false,
    isMaximized: () => false,
    isFullScreen: () => false,
    setMinimumSize: () => {},
    bounds: () => bounds,
    setBounds: (next: Rect) => {
      bounds = next;
    },
    page: {
      zoomFactor: () => zoom,
      setZoomFactor: (factor: number) => {
        zoom = factor;
      },
    },
  } as unknown as Win;
  let canSave = true;
  const setMenu = vi.fn<(template: MenuItem[]) => void>();
  const displays = {
    primary: () => display,
    matching: () => display,
    on: (_: string, heard: () => void) => {
      listener = heard;
    },
  };
  const steps = createFontSteps({
    shell: { displays, setMenu },
    mainWindow: () => win,
    saveWindow: () => canSave,
  });
  steps.appMenu(appMenuTemplate('Name'));
  return {
    steps,
    failToSave: () => {
      canSave = false;
    },
    // Reads the most recent template, so it must be called again after a change. Index 2 is the
    // view menu, after the application and edit menus.
    view: () => setMenu.mock.lastCall![0][2]!.submenu!,
    // Puts the page back to 100 % behind the controller's back, as a reload can.
    loseZoom: () => {
      zoom = 1;
    },
    // Changes the display object in place, because `primary` and `matching` return that same
    // object, and only then calls the listener, which would otherwise see the old size.
    changeDisplay: (next: Partial<Rect>) => {
      Object.assign(display, next);
      listener();
    },
  };
}

test('a right click offers what fits what lies under it', () => {
  const at = (isEditable: boolean, selectionText: string) =>
    read(contextMenuTemplate({ isEditable, selectionText }));
  // Two spaces are trimmed to nothing, so they count as no selection.
  expect(at(true, '  ')).toContain('(복사)');
  expect(at(true, '글')).toContain('복사');
  expect(at(false, '글')).toEqual(['복사', '—', '전체 선택']);
  expect(at(false, '')).toEqual(['확대', '축소', '실제 크기']);
});

test('text sizes take the place of the zoom, in both menus', () => {
  const { steps, view } = harness({ x: 0, y: 0, width: 1300, height: 800 });
  // Zoom level 0.5 stands for `large`, the highest step that 1300×800 has room for. That is why
  // the item for larger text is in brackets below.
  steps.restore(0.5);
  expect(read(view())).toEqual([
    '새로고침',
    '강제 새로고침',
    '—',
    '글씨 크기',
    '(글씨 크게)',
    '글씨 작게',
    '글씨 보통',
    '—',
    '전체 화면',
    '—',
    '진단 창 (개발자 도구)',
  ]);
  expect(read(view()[3]!.submenu)).toEqual(['보통', '크게', '(아주 크게)']);
  const context = steps.contextItems(contextMenuTemplate({ isEditable: false, selectionText: '' }));
  expect(read(context)).toEqual(['글씨 크기', '(글씨 크게)', '글씨 작게', '글씨 보통']);
});

test('the step lasts over a reload, and gives way to a smaller display', () => {
  const { steps, view, loseZoom, changeDisplay } = harness({ x: 0, y: 0, width: 1920, height: 1040 });
  steps.restore(0);
  expect(steps.set('xlarge')).toEqual({ step: 'xlarge', allowed: ['normal', 'large', 'xlarge'] });
  loseZoom();
  // Level 0 alone would mean `normal`. The step survives because the controller remembers it and
  // doesn't take it from the page again.
  steps.restore(0);
  expect(steps.state().step).toBe('xlarge');

  changeDisplay({ width: 1300, height: 800 });
  expect(steps.state()).toEqual({ step: 'large', allowed: ['normal', 'large'] });
  // An unknown step leaves the current one in place.
  expect(steps.set('huge').step).toBe('large');

  // `read` leaves hidden items out, so this one is found by its flag. Its click must not lead past
  // `large`, the highest step allowed here.
  const unshifted = view().find(({ visible }) => visible === false)!;
  unshifted.click!();
  expect(steps.state().step).toBe('large');
});

test('a text size that is lost at the next start is told as such', () => {
  const { steps, failToSave } = harness({ x: 0, y: 0, width: 1300, height: 800 });
  expect(steps.set('large')).toEqual({ step: 'large', allowed: ['normal', 'large'] });
  failToSave();
  // The new step applies even though it could not be saved. `ok: false` is the only sign of the
  // failure.
  expect(steps.set('normal')).toEqual({ step: 'normal', allowed: ['normal', 'large'], ok: false });
});
