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
  /** What the display has room for, always with "normal". */
  allowed: FontStep[];
}

interface FontStepOptions {
  shell: Pick<Shell, 'displays' | 'setMenu'>;
  mainWindow(): Win | null;
  /** The step lives in the window's zoom, so it is kept with the window's state. */
  saveWindow(): void;
}

export type FontSteps = ReturnType<typeof createFontSteps>;

/** Offers the text sizes in the menus and to the page, and keeps them within the display. */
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
  /** On most keyboards "+" needs Shift, so the key without it counts, too. */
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
    if (win && isStep(step)) {
      lastStep = applyStep(win, step, workAreaOf(win), saveWindow);
      shell.setMenu(appMenu(baseMenu));
    }
    return state();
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

    /** After every load of the page, which forgets its zoom. The first takes it from the stored window. */
    restore(storedZoomLevel: number): void {
      set(lastStep ?? fromZoomLevel(storedZoomLevel));
      if (isListening) return;
      isListening = true;
      shell.displays.on('metrics', onDisplayChange);
      shell.displays.on('removed', onDisplayChange);
    },
  };
}
