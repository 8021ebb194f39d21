import type { MenuItem, Rect, Shell, Win } from '#platform/types.ts';
import {
  allowedSteps,
  applyStep,
  bestFit,
  type FontStep,
  fromZoomLevel,
  isStep,
  STEP_ORDER,
  stepBy,
  stepOf,
} from './font-steps.ts';
import { swapZoomItems } from './menus.ts';

const LABELS: Readonly<Record<FontStep, string>> = { normal: '보통', large: '크게', xlarge: '아주 크게' };

export interface FontStepState {
  step: FontStep;
  /** Text sizes that fit the display. "normal" is always included. */
  allowed: FontStep[];
  /** Set when the size applies now, but couldn't be stored for the next start. */
  ok?: false;
}

interface FontStepOptions {
  shell: Pick<Shell, 'displays' | 'setMenu'>;
  mainWindow(): Win | null;
  /** Saves the window's state, which includes the text size as its zoom. Returns whether that worked. */
  saveWindow(): boolean;
}

export type FontSteps = ReturnType<typeof createFontSteps>;

/** Offers the text sizes in the menus and on the page, and limits them to what fits the display. */
export function createFontSteps({ shell, mainWindow, saveWindow }: FontStepOptions) {
  let baseMenu: readonly MenuItem[] = [];
  let lastStep: FontStep | null = null;
  let isListening = false;

  const liveWindow = () => {
    const win = mainWindow();
    return win && !win.isDestroyed() ? win : null;
  };

  const workAreaOf = (win: Win): Rect | null => {
    try {
      const area = shell.displays.matching(win.bounds());
      return area.width > 0 && area.height > 0 ? area : null;
    } catch {
      return null;
    }
  };

  const state = (): FontStepState => {
    const win = liveWindow();
    if (!win) return { step: 'normal', allowed: ['normal'] };
    return { step: stepOf(win.page.zoomFactor()), allowed: allowedSteps(workAreaOf(win)) };
  };

  const stepItems = (): MenuItem[] => {
    const { step, allowed } = state();
    const larger = stepBy(step, 1);
    const isNormal = step === 'normal';
    return [
      {
        label: '글씨 크기',
        submenu: STEP_ORDER.map((each) => ({
          type: 'radio',
          label: LABELS[each],
          checked: each === step,
          enabled: allowed.includes(each),
          click: () => void set(each),
        })),
      },
      {
        label: '글씨 크게',
        accelerator: 'CmdOrCtrl+Plus',
        enabled: larger !== step && allowed.includes(larger),
        click: () => move(1),
      },
      { label: '글씨 작게', accelerator: 'CmdOrCtrl+-', enabled: !isNormal, click: () => move(-1) },
      { label: '글씨 보통', accelerator: 'CmdOrCtrl+0', enabled: !isNormal, click: () => void set('normal') },
    ];
  };
  /** On most keyboards "+" needs Shift, so the same key without Shift is accepted too. */
  const unshifted: MenuItem = {
    label: '글씨 크게',
    accelerator: 'CmdOrCtrl+=',
    visible: false,
    click: () => move(1),
  };

  const appMenu = (template: readonly MenuItem[]): MenuItem[] => {
    baseMenu = template;
    const [sizes, up, ...rest] = stepItems();
    const items = [sizes!, up!, unshifted, ...rest];
    return template.map((menu) => ({ ...menu, submenu: swapZoomItems(menu.submenu ?? [], items) }));
  };

  const set = (step: unknown): FontStepState => {
    const win = liveWindow();
    if (!win || !isStep(step)) return state();
    lastStep = applyStep(win, step, workAreaOf(win));
    const isKept = saveWindow();
    shell.setMenu(appMenu(baseMenu));
    return isKept ? state() : { ...state(), ok: false };
  };
  const move = (delta: number) => void set(stepBy(state().step, delta));

  const onDisplayChange = () => {
    const win = liveWindow();
    if (!win) return;
    const { step } = state();
    const fitting = bestFit(step, workAreaOf(win));
    if (fitting !== step) set(fitting);
    else shell.setMenu(appMenu(baseMenu));
  };

  return {
    state,
    set,
    appMenu,
    contextItems: (items: readonly MenuItem[]) => swapZoomItems(items, stepItems()),

    /**
     * Must be called after every load of the page, because loading resets its zoom. The first call uses the zoom of the
     * stored window.
     */
    restore(storedZoomLevel: number): void {
      set(lastStep ?? fromZoomLevel(storedZoomLevel));
      if (isListening) return;
      isListening = true;
      shell.displays.on('metrics', onDisplayChange);
      shell.displays.on('removed', onDisplayChange);
    },
  };
}
