import { FILE_NAME_MAX, sanitizeFileName } from '#shared/file-name.ts';

const CHURCH_NAME_MAX = 40;
const DEFAULT_TITLE = '자료실 영상';
const JOINT = ' - ';

/** A long title is shortened, so that the church's name stays complete. */
export function fileNameOf(title: string, churchName = ''): string {
  const church = sanitizeFileName(churchName, { max: CHURCH_NAME_MAX, instead: '', fallback: '' });
  const ending = church && JOINT + church;
  const max = FILE_NAME_MAX - [...ending].length;
  return `${sanitizeFileName(title, { max, instead: '', fallback: DEFAULT_TITLE, ending })}${ending}.mp4`;
}
