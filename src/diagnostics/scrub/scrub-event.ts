// Removes everything from an error report except the error, its place in the application, and the versions.
import type { Breadcrumb, Event, StackFrame } from '@sentry/core';
import { asRecord } from '#shared/record.ts';
import {
  APP_URL,
  createWiper,
  DRIVE_START,
  JSON_BODY,
  lineEndAt,
  notJsonEndAt,
  ROOT_FOLDER,
  SHARE_START,
} from './paths.ts';
import { capText, MEDIA_START, type Names, scrubDiag } from './scrub-diag.ts';

const PATH_START = `(?:${MEDIA_START}|~/|/${ROOT_FOLDER}|${DRIVE_START}|${SHARE_START})`;
const IN_JSON_VALUE = String.raw`(?<=[:[,{][ \t]{0,2}"(?:\\\\){0,2})`;
const RAW_PATH = new RegExp(
  String.raw`${APP_URL}|${IN_JSON_VALUE}(?<json>${PATH_START}${JSON_BODY})|${PATH_START}[^\n]*`,
  'gi',
);

/** Matches addresses on this computer. Both the page and the user's videos (under /media/) have such addresses. */
const PAGE_ADDRESS = /^http:\/\/127\.0\.0\.1:\d+\/([^?#]*)/;
const WINDOWS_PATH = /^(?:[a-z]:[/\\]|\\\\)/i;
const MAX_DEPTH = 12;

const REMOVED_FIELDS = ['server_name', 'user', 'request', 'extra', 'modules', 'debug_meta'] as const;
const TEXT_FIELDS = [
  'message',
  'logentry',
  'exception',
  'breadcrumbs',
  'tags',
  'transaction',
  'fingerprint',
  'contexts',
] as const;

function wipeRawPaths(text: string): string {
  const wiper = createWiper(text);
  for (const { 0: found, index, groups } of text.matchAll(RAW_PATH)) {
    if (groups?.app) continue;
    const end = index + found.length;
    // The quote is part of a file name, so the path continues to the end of the line.
    const runsOn = groups?.json && notJsonEndAt(text, end);
    const mark = /^(?:qx-media|file|blob):/i.test(found) ? '<media>' : '<path>';
    wiper.wipe(index, runsOn ? lineEndAt(text, end) : end, mark);
  }
  return wiper.result();
}

export const scrubText = (text: unknown, { home, host }: Names) =>
  scrubDiag(wipeRawPaths(capText(text)), { home, host, toLineEnd: true });

function pathOfFileUrl(value: string): string {
  if (!/^file:\/\//i.test(value)) return value;
  let path = value.slice('file://'.length);
  try {
    path = decodeURIComponent(path);
  } catch {
    // If the address can't be decoded, it is compared unchanged.
  }
  return path.replace(/^\/(?=[a-z]:[/\\])/i, '');
}

/**
 * The path of a script relative to the application's folder. Other paths are replaced by a mark, because they may
 * reveal something about the user.
 */
function appPathOf(value: string, appRoot = ''): string {
  const [, onPage] = PAGE_ADDRESS.exec(value) ?? [];
  if (onPage !== undefined) return onPage.startsWith('media/') ? '<path>' : `app:///${onPage}`;
  const path = pathOfFileUrl(value);
  if (!path.startsWith('/') && !WINDOWS_PATH.test(path)) return value;

  const root = appRoot.replace(/[/\\]+$/, '');
  const isWindows = WINDOWS_PATH.test(root) || WINDOWS_PATH.test(path);
  const folded = (text: string) => (isWindows ? text.replaceAll('\\', '/').toLowerCase() : text);
  const folder =
    root && [`${root}.unpacked/`, `${root}/`].find((each) => folded(path).startsWith(folded(each)));
  return folder ? `app:///${path.slice(folder.length).replaceAll('\\', '/')}` : '<path>';
}

function scrubFrame(frame: StackFrame, appRoot?: string): void {
  frame.filename &&= appPathOf(frame.filename, appRoot);
  frame.abs_path &&= appPathOf(frame.abs_path, appRoot);
  // The module's name is derived from the file name, which may be a video's title.
  if (frame.filename === '<path>' || frame.abs_path === '<path>') delete frame.module;
  else frame.module &&= appPathOf(frame.module, appRoot);
  delete frame.vars;
}

export function scrubDeep<Value>(value: Value, scrub: (text: string) => string, depth = 0): Value {
  if (typeof value === 'string') return scrub(value) as Value;
  if (typeof value !== 'object' || value === null) return value;
  if (depth > MAX_DEPTH) return null as Value;
  const inner = (item: unknown) => scrubDeep(item, scrub, depth + 1);
  if (Array.isArray(value)) return value.map(inner) as Value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, inner(item)])) as Value;
}

const KEPT_CONTEXTS = { os: ['name', 'version'], app: ['app_version'] };

function trimContexts(contexts: Event['contexts']): Event['contexts'] {
  const kept = Object.entries(KEPT_CONTEXTS).flatMap(([name, fields]) => {
    const texts = Object.entries(asRecord(contexts?.[name]) ?? {}).filter(
      ([field, value]) => fields.includes(field) && typeof value === 'string',
    );
    return texts.length > 0 ? [[name, Object.fromEntries(texts)]] : [];
  });
  return Object.fromEntries(kept);
}

/** Drops entries from the console, because they may contain titles, questions and captions. */
export const isKeptBreadcrumb = (crumb: Breadcrumb | null | undefined): crumb is Breadcrumb =>
  Boolean(crumb) && crumb?.category !== 'console';

/** Removes personal data from a report. Changes the given object. */
export function scrubEvent<Report extends Event>(
  event: Report,
  options: Names & { appRoot?: string },
): Report {
  for (const { stacktrace } of event.exception?.values ?? []) {
    for (const frame of stacktrace?.frames ?? []) scrubFrame(frame, options.appRoot);
  }
  for (const field of REMOVED_FIELDS) delete event[field];
  event.contexts = trimContexts(event.contexts);
  event.tags &&= Object.fromEntries(
    Object.entries(event.tags).filter(([key]) => /^(?:event|desktop)\./.test(key)),
  );
  event.breadcrumbs &&= event.breadcrumbs.filter(isKeptBreadcrumb);
  for (const field of TEXT_FIELDS) {
    if (field in event)
      Object.assign(event, { [field]: scrubDeep(event[field], (text) => scrubText(text, options)) });
  }
  return event;
}
