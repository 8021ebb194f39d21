// Sends links and files to the core for reading. They don't leave this computer until the user asks for a script.
import {
  type FileKind,
  fileKindOf,
  type ItemEntry,
  mergePages,
  mergePhotos,
  mergeVideos,
  photoOf,
  productOfLink,
  readLinkOf,
  withLink,
  withoutLink,
} from '#editing/scratch/asking/input.ts';
import { isChurch } from '#shared/edition.ts';
import {
  type LinkFailure,
  PAGES_MAX,
  SCRATCH_PHOTOS_MAX,
  SCRATCH_VIDEOS_MAX,
  type ScratchReadAnswers,
  type ScratchReadRequest,
} from '#shared/scratch/read-types.ts';
import { FAILURES, INPUT, MESSAGES } from '../ko-scratch.ts';
import {
  changeInput,
  editInput,
  type Message,
  page,
  sayFailure,
  scratchBridge,
  thisDraft,
} from './page-state.ts';

const FAILED = { ok: false, reason: 'failed' } as const;

/** Returns null when the page was emptied meanwhile. */
async function whileReading<Answer>(reading: Promise<Answer>): Promise<Answer | null> {
  const isCurrent = thisDraft();
  page.set({ reading: page.get().reading + 1 });
  const answer = await reading;
  if (!isCurrent()) return null;
  page.set({ reading: page.get().reading - 1 });
  return answer;
}

const read = <Kind extends ScratchReadRequest['kind']>(request: ScratchReadRequest & { kind: Kind }) =>
  whileReading(
    scratchBridge()
      .read(request)
      .catch(() => FAILED) as Promise<ScratchReadAnswers[Kind] | typeof FAILED>,
  );

/** The reading that was begun last for each place that holds only one thing. */
const latest = new Map<string, Promise<unknown>>();

/** Returns null also when something else was given for the same place meanwhile. */
async function readFor<Answer>(place: string, reading: Promise<Answer>): Promise<Answer | null> {
  latest.set(place, reading);
  const answer = await reading;
  return latest.get(place) === reading ? answer : null;
}

const hush = () => page.set({ message: null });

function readLink(typed: string, at: Message['at'], place: string) {
  const url = typed.trim();
  page.set({ message: { at, text: MESSAGES.readingLink } });
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(url) ? url : `https://${url}`;
  return readFor(place, read({ kind: 'link', url: address }));
}

function sayLinkFailure({ reason, shop, place }: LinkFailure, at: Message['at']): false {
  sayFailure(at, shop ? MESSAGES.shopClosed : place ? MESSAGES.placeClosed : FAILURES.link[reason]);
  return false;
}

/** Returns whether the link was accepted. */
export async function readInputLink(url: string): Promise<boolean> {
  const answer = await readLink(url, 'input', 'link');
  if (!answer) return false;
  if (!answer.ok) return sayLinkFailure(answer, 'input');
  const { input, linkProduct } = page.get();
  changeInput({
    input: withLink(withoutLink(input, linkProduct), answer),
    linkProduct: productOfLink(answer),
    message: null,
  });
  return true;
}

export function dropLink(): void {
  const { input, linkProduct } = page.get();
  changeInput({ input: withoutLink(input, linkProduct), linkProduct: undefined });
}

export function editItem(index: number, change: Partial<ItemEntry>): void {
  const { items } = page.get();
  changeInput({ items: items.with(index, { ...items[index]!, ...change }) });
}

export async function readItemLink(index: number, url: string): Promise<boolean> {
  const answer = await readLink(url, 'settings', `link ${index}`);
  if (!answer) return false;
  if (!answer.ok) return sayLinkFailure(answer, 'settings');
  editItem(index, { link: readLinkOf(answer) });
  hush();
  return true;
}

async function addPhotos(given: readonly string[]): Promise<void> {
  const paths = given.slice(0, SCRATCH_PHOTOS_MAX - page.get().input.photos.length);
  if (paths.length < given.length) sayFailure('input', INPUT.photosFull);
  const answer = paths.length > 0 && (await read({ kind: 'photos', paths }));
  if (!answer) return;
  const photos = answer.ok
    ? answer.photos.map((photo) => photoOf(photo, photo.path ?? paths[photo.index]!))
    : [];
  if (photos.length < paths.length) sayFailure('input', MESSAGES.photosFailed(paths.length - photos.length));
  if (photos.length > 0) editInput({ photos: mergePhotos(page.get().input.photos, photos) });
}

async function addVideos(given: readonly string[]): Promise<void> {
  const paths = given.slice(0, SCRATCH_VIDEOS_MAX - page.get().input.videos.length);
  if (paths.length < given.length) sayFailure('input', INPUT.videosFull);
  const answer = paths.length > 0 && (await read({ kind: 'videos', paths }));
  if (!answer) return;
  if (!answer.ok || answer.failed.length > 0) sayFailure('input', MESSAGES.videoFailed);
  const videos = answer.ok ? answer.videos.map(({ index, ...video }) => video) : [];
  if (videos.length > 0) editInput({ videos: mergeVideos(page.get().input.videos, videos) });
}

async function addPages(given: readonly string[]): Promise<void> {
  const held = () => page.get().input.pages ?? [];
  const paths = given.slice(0, PAGES_MAX - held().length);
  if (paths.length < given.length) sayFailure('input', INPUT.pagesFull);
  const answer = paths.length > 0 && (await read({ kind: 'pages', paths }));
  if (!answer) return;
  const pages = answer.ok ? answer.photos.map(({ index, base64 }) => ({ path: paths[index]!, base64 })) : [];
  if (pages.length < paths.length) sayFailure('input', MESSAGES.photosFailed(paths.length - pages.length));
  if (pages.length > 0) editInput({ pages: mergePages(held(), pages) });
}

async function addDoc(path: string | undefined): Promise<void> {
  const answer = path && (await readFor('doc', read({ kind: 'doc', path })));
  if (!answer) return;
  if (!answer.ok) return sayFailure('input', FAILURES.doc[answer.reason]);
  const { ok, ...doc } = answer;
  editInput({ doc });
}

/** With `asPages`, the photos show pages of a church bulletin. */
export async function dropFiles(files: readonly File[], { asPages = false } = {}): Promise<void> {
  const ofKind = (kind: FileKind) => files.filter(({ name }) => fileKindOf(name) === kind);
  const pathsOf = async (kind: FileKind) => {
    const paths = ofKind(kind).map((file) => qxDesktop!.shorts.getPathForFile(file).catch(() => ''));
    return (await Promise.all(paths)).filter(Boolean);
  };
  // Counts as reading, so that a sign-in at this moment doesn't take the page away under the files.
  const paths = await whileReading(
    Promise.all([pathsOf('photo'), isChurch() ? [] : pathsOf('video'), pathsOf('doc')]),
  );
  if (!paths) return;
  const [photos, videos, docs] = paths;
  hush();
  if (ofKind('unsupportedPhoto').length > 0) sayFailure('input', MESSAGES.photoType);
  else if (files.length > 0 && photos.length + videos.length + docs.length === 0)
    sayFailure('input', MESSAGES.fileType);
  else if (docs.length > 1) sayFailure('input', MESSAGES.oneDoc);
  await Promise.all([(asPages ? addPages : addPhotos)(photos), addVideos(videos), addDoc(docs[0])]);
}
