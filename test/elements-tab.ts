import { handsOn } from './hands.ts';
import type { App } from './harness.ts';

/** The element that is picked on the stage, and the handle that sizes it. */
export const PICKED = '[data-stage-layer][aria-pressed="true"]';
export const CORNER = '[data-stage-frame] [title="끌어서 크기 바꾸기"]';

/** What a user does in the tab 요소, once it is open. */
export function elementsTab(app: App) {
  const { picture, press } = handsOn(app);
  return {
    field: (name: string) => app.page.locator(`[role="tabpanel"] [aria-label="${name}"]`),
    /** Leaves the settings of an element. */
    async done(step: string) {
      await picture(step);
      await press('요소 목록으로');
    },
    boxOf: async (selector: string) => (await (await app.page.locator(selector).waitHandle()).boundingBox())!,
  };
}
