import type { Handler } from '#bridge/contract.ts';

/** One step of the window's zoom, which makes text about 20 % larger. */
const TEXT_BIG_LEVEL = 1;
/** From this zoom level on, text counts as large, however the zoom was set. */
const TEXT_BIG_FROM = 0.5;

export function createTextSizeHandler(saveWindow: () => boolean): Handler<'church:text-size'> {
  return ({ window }, payload) => {
    if (!window || window.isDestroyed()) return null;
    const big = payload?.big;
    if (typeof big !== 'boolean') return { big: window.page.zoomLevel() >= TEXT_BIG_FROM };
    window.page.setZoomLevel(big ? TEXT_BIG_LEVEL : 0);
    return saveWindow() ? { big } : { big, ok: false };
  };
}
