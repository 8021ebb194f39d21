import { type Flavor, normalizeFlavor } from '#shared/edition.ts';
import type { Variables } from '#shared/variables.ts';

/**
 * The line by which a build tells its edition. It is looked for in the text of the runtime configuration, so
 * the edition is known before anything that depends on it is loaded.
 */
const EDITION_LINE = /^ {2}flavor: '(pomka|church)',$/m;
/** The page's build tells its edition too. */
const PAGE_MARK = /<meta name="qx-flavor" +content="([^"]*)" *\/?>/;

export function readBuiltFlavor(text: unknown): Flavor | null {
  const match = typeof text === 'string' ? EDITION_LINE.exec(text) : null;
  return match ? normalizeFlavor(match[1]) : null;
}

interface FlavorSources {
  env: Variables;
  isPackaged: boolean;
  /** The text of the runtime configuration; empty when there is none. */
  baked: string;
}

/** An installed application is what it was built as, whatever the environment says. */
export function resolveFlavor({ env, isPackaged, baked }: FlavorSources): Flavor {
  if (!isPackaged && env.QX_FLAVOR) return normalizeFlavor(env.QX_FLAVOR);
  return readBuiltFlavor(baked) ?? 'pomka';
}

function readUiFlavor(html: string): string | null {
  return PAGE_MARK.exec(html)?.[1] ?? null;
}

/** For development: core and page can be built for different editions, and then half of the application is wrong. */
export function uiFlavorMismatchNote(flavor: Flavor, html: string): string | null {
  const pageFlavor = readUiFlavor(html) ?? 'pomka';
  if (pageFlavor === flavor) return null;
  return (
    `[판 진단] 앱은 ${flavor} 판인데 화면은 ${pageFlavor} 판으로 빌드됐어요. 개발 실행에서만 생기는 일이에요. ` +
    `QX_FLAVOR=${flavor} 로 화면을 다시 빌드해 주세요. 앱은 그대로 켜요.`
  );
}
