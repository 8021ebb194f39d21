import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { fontShelf, reloadUserFonts } from './font-shelf.ts';
import { FONT_TEXTS } from './ko-fonts.ts';

const FONT_FILE = /\.(ttf|otf|ttc|woff2)$/i;

export interface FontAddNotice {
  kind: 'added' | 'warn' | 'fail';
  text: string;
}

type AddAnswer =
  { ok: true; family: string; hangul: boolean | null } | { ok: false; reason: string; sizeBytes?: number };

function fontAddNotice(answer: AddAnswer): FontAddNotice {
  if (answer.ok) {
    const text = FONT_TEXTS.added(answer.family);
    return answer.hangul === false
      ? { kind: 'warn', text: `${text} · ${FONT_TEXTS.noHangul}` }
      : { kind: 'added', text };
  }
  const texts: Record<string, string> = {
    'too-large': FONT_TEXTS.tooLarge(answer.sizeBytes ? sizeText(answer.sizeBytes) : null),
    unsupported: FONT_TEXTS.unsupported,
    unreadable: FONT_TEXTS.unreadable,
  };
  return { kind: 'fail', text: texts[answer.reason] ?? FONT_TEXTS.failed };
}

const noticeOfError = (error: unknown): FontAddNotice => ({
  kind: 'fail',
  text: errorText(error) ?? FONT_TEXTS.failed,
});

/** Returns null when the user closed the dialog. */
export async function addFontFile(): Promise<FontAddNotice | null> {
  try {
    const answer = await qxDesktop!.shorts.fonts.add();
    await reloadUserFonts();
    return answer.canceled ? null : fontAddNotice(answer);
  } catch (error) {
    return noticeOfError(error);
  }
}

export async function dropFontFiles(dropped: readonly File[]): Promise<FontAddNotice | null> {
  const files = dropped.filter(({ name }) => FONT_FILE.test(name));
  if (files.length === 0)
    return dropped.length > 0 ? fontAddNotice({ ok: false, reason: 'unsupported' }) : null;
  try {
    const { getPathForFile, assets } = qxDesktop!.shorts;
    const answer = await assets.addPaths({
      paths: await Promise.all(files.map((file) => getPathForFile(file))),
    });
    if (answer.canceled) return null;
    await reloadUserFonts();
    const family = answer.added.find((added) => added.family)?.family;
    const hangul = fontShelf.get().mine?.find((font) => font.family === family)?.hangul ?? null;
    if (family) return fontAddNotice({ ok: true, family, hangul });
    const { name, reason = 'failed' } = answer.failed[0] ?? {};
    return fontAddNotice({ ok: false, reason, sizeBytes: files.find((file) => file.name === name)?.size });
  } catch (error) {
    return noticeOfError(error);
  }
}
