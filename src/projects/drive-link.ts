/** Which Google Drive links name one file. Core and page judge a pasted link by the same rules. */
import { webUrlOf } from '#shared/web-url.ts';

const DRIVE = 'drive.google.com';
const DOWNLOADS = 'drive.usercontent.google.com';
const DRIVE_HOSTS: readonly string[] = [DRIVE, 'docs.google.com', DOWNLOADS];

const MAX_LINK_CHARS = 2048;
const FILE_ID = /^[A-Za-z0-9_-]{28,128}$/;
const FILE_PATH = /^\/file\/d\/([^/]*)/;
const QUERY_PATHS = ['/open', '/uc', '/download'];
const FOLDER_PATH = /^\/drive\/(?:u\/\d+\/)?folders\//;
const HOME_PATH = /^\/(?:drive\/?|drive\/(?:my-drive|home|recent|shared-with-me))?$|^\/drive\/u\/\d+(?:\/|$)/;

export type DriveLinkProblem = 'drive-folder' | 'drive-home' | 'drive-other';

function driveUrl(link: unknown): URL | null {
  const url = webUrlOf(link, MAX_LINK_CHARS);
  return url && DRIVE_HOSTS.includes(url.hostname) ? url : null;
}

export function driveFileId(link: unknown): string | null {
  const url = driveUrl(link);
  if (!url) return null;
  const isQuery = [DRIVE, DOWNLOADS].includes(url.hostname) && QUERY_PATHS.includes(url.pathname);
  const id = FILE_PATH.exec(url.pathname)?.[1] ?? (isQuery ? url.searchParams.get('id') : null);
  return id !== null && FILE_ID.test(id) ? id : null;
}

/** The one form of all links to a file; null for anything else. */
export function normalizeDriveFileUrl(link: unknown): string | null {
  const id = driveFileId(link);
  return id && `https://${DRIVE}/file/d/${id}/view`;
}

/** Why a Drive link can't be taken; null for a link to one file and for every other site. */
export function driveLinkProblem(link: unknown): DriveLinkProblem | null {
  const url = driveUrl(link);
  if (!url || driveFileId(link)) return null;
  if (FOLDER_PATH.test(url.pathname)) return 'drive-folder';
  return HOME_PATH.test(url.pathname) ? 'drive-home' : 'drive-other';
}
