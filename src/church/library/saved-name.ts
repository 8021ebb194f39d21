import { FILE_NAME_MAX } from '#media/export-name.ts';

const CHURCH_NAME_MAX = 40;
const DEFAULT_TITLE = '자료실 영상';
const JOINT = ' - ';

function cleanPiece(text: string, max: number): string {
  const cleaned = text
    .replace(/\p{Surrogate}/gu, '\ufffd')
    .normalize('NFC')
    .replace(/\s+/g, ' ')
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, '')
    .replace(/ {2,}/g, ' ')
    .trim()
    .replace(/^\.+/, '')
    .trim();
  return [...cleaned]
    .slice(0, max)
    .join('')
    .replace(/[.\s]+$/, '');
}

/** A long title is shortened, so that the church's name stays complete. */
export function fileNameOf(title: string, churchName = ''): string {
  const church = cleanPiece(churchName, CHURCH_NAME_MAX);
  const ending = church && JOINT + church;
  return `${cleanPiece(title, FILE_NAME_MAX - [...ending].length) || DEFAULT_TITLE}${ending}.mp4`;
}
