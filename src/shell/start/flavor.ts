import { type Flavor, normalizeFlavor } from '#shared/edition.ts';
import type { Variables } from '#shared/variables.ts';

/**
 * The line in the runtime configuration that names the edition. It is found by a text search, so that the edition is
 * known before any code that depends on it is loaded.
 */
const EDITION_LINE = /^ {2}flavor: '(pomka|church)',$/m;
/** The built page names its edition as well. */
const PAGE_MARK = /<meta name="qx-flavor" +content="([^"]*)" *\/?>/;

export function readBuiltFlavor(text: unknown): Flavor | null {
  const match = typeof text === 'string' ? EDITION_LINE.exec(text) : null;
  return match ? normalizeFlavor(match[1]) : null;
}

interface FlavorSources {
  env: Variables;
  isPackaged: boolean;
  /** Text of the runtime configuration, or an empty string when there is none. */
  baked: string;
}

/** An installed application always runs as the edition it was built as, whatever the environment says. */
export function resolveFlavor({ env, isPackaged, baked }: FlavorSources): Flavor {
  if (!isPackaged && env.QX_FLAVOR) return normalizeFlavor(env.QX_FLAVOR);
  return readBuiltFlavor(baked) ?? 'pomka';
}

function readUiFlavor(html: string): string | null {
  return PAGE_MARK.exec(html)?.[1] ?? null;
}

/** Returns a warning for developers when core and page were built for different editions. */
export function uiFlavorMismatchNote(flavor: Flavor, html: string): string | null {
  const pageFlavor = readUiFlavor(html) ?? 'pomka';
  if (pageFlavor === flavor) return null;
  return (
    `[판 진단] 앱은 ${flavor} 판인데 화면은 ${pageFlavor} 판으로 빌드됐어요. 개발 실행에서만 생기는 일이에요. ` +
    `QX_FLAVOR=${flavor} 로 화면을 다시 빌드해 주세요. 앱은 그대로 켜요.`
  );
}
