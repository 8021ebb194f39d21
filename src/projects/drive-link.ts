/** Recognises Google Drive links to a single file. Core and page use the same rules for a pasted link. */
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

/** The same standard form for all links to one file; null for other links. */
export function normalizeDriveFileUrl(link: unknown): string | null {
  const id = driveFileId(link);
  return id && `https://${DRIVE}/file/d/${id}/view`;
}

/** Why a Google Drive link can't be used; null for a link to one file and for links to other sites. */
export function driveLinkProblem(link: unknown): DriveLinkProblem | null {
  const url = driveUrl(link);
  if (!url || driveFileId(link)) return null;
  if (FOLDER_PATH.test(url.pathname)) return 'drive-folder';
  return HOME_PATH.test(url.pathname) ? 'drive-home' : 'drive-other';
}
