// Holds the material that the user has collected for a video. It stays in the page; only texts are stored.
import {
  DOC_KINDS,
  type LinkMaterial,
  type LinkText,
  type OwnVideo,
  PAGES_MAX,
  type PhotoKind,
  type PhotoSlice,
  SCRATCH_PHOTOS_MAX,
  SCRATCH_VIDEOS_MAX,
  type SmallPicture,
  type SortedPhoto,
} from '#shared/scratch/read-types.ts';
import type { ScratchTemplate, TemplateNeed } from '../ko-templates.ts';
import { oneLine } from '../text.ts';

export interface ScratchPhoto extends SmallPicture {
  /** Path of the full-size file. */
  path: string;
  kind?: PhotoKind;
  use?: boolean;
  slices?: PhotoSlice[];
  from?: 'link';
  product?: boolean;
  /** True when the photo shows the inside or outside of a shop. */
  space?: boolean;
}

export interface ScratchVideo extends OwnVideo {
  from?: 'link';
}

/** A photo of a bulletin or a notice. The server reads its print; no scene shows it. */
interface BulletinPage {
  path: string;
  base64: string;
}

export interface ProductFacts {
  name?: string;
  price?: number;
  sale?: number;
  rating?: number;
  reviews?: number;
}

export interface ReadLink {
  url: string;
  title?: string;
  text: string;
}

export interface ScratchInput {
  text: string;
  link?: ReadLink;
  doc?: { name: string; pdf?: string; pages?: number; text?: string; truncated?: true };
  photos: readonly ScratchPhoto[];
  videos: readonly ScratchVideo[];
  /** Used only in the church edition. */
  pages?: readonly BulletinPage[];
  product?: ProductFacts;
}

/** One entry of a ranking. */
export interface ItemEntry {
  name: string;
  link?: ReadLink;
}

export const EMPTY_INPUT: ScratchInput = { text: '', photos: [], videos: [] };
export const PRODUCT_NAME_MAX = 60;
const ITEM_TEXT_MAX = 1500;
/** Base64 characters that attachments may use. The rest of a request's 4 MiB is for the longest possible texts. */
const ATTACHED_CHARS_MAX = 3.75 * 2 ** 20;

export const isUsed = ({ use }: ScratchPhoto) => use !== false;

export function photoOf(
  { base64, width, height, kind, pick, slices }: SortedPhoto,
  path: string,
): ScratchPhoto {
  return {
    path,
    base64,
    width,
    height,
    kind,
    use: pick !== false,
    slices: slices?.length ? slices : undefined,
  };
}

/** Slices carry no text, so they move like ordinary photos. */
export const photoOfSlice = (
  { path, base64, width, height }: PhotoSlice,
  { from }: ScratchPhoto,
): ScratchPhoto => ({
  path,
  base64,
  width,
  height,
  kind: 'lifestyle',
  from,
});

function merged<Item>(
  all: readonly Item[],
  isSame: (one: Item, other: Item) => boolean,
  max: number,
): Item[] {
  return all.filter((item, at) => all.findIndex((other) => isSame(item, other)) === at).slice(0, max);
}

/** A request identifies a photo by its small copy, so two photos may not share one. */
export const mergePhotos = (held: readonly ScratchPhoto[], added: readonly ScratchPhoto[]) =>
  merged(
    [...held, ...added],
    (one, other) => one.path === other.path || one.base64 === other.base64,
    SCRATCH_PHOTOS_MAX,
  );

export const mergeVideos = (held: readonly ScratchVideo[], added: readonly ScratchVideo[]) =>
  merged([...held, ...added], (one, other) => one.path === other.path, SCRATCH_VIDEOS_MAX);

/** A file that was read again, for example after a correction, takes the place of what it held before. */
export function mergePages(held: readonly BulletinPage[], added: readonly BulletinPage[]): BulletinPage[] {
  const others = held.filter(({ path }) => added.every((page) => page.path !== path));
  return merged([...others, ...added], (one, other) => one.base64 === other.base64, PAGES_MAX);
}

/** Each page is within its own limit, but four large pages, or some pages beside a PDF, can exceed a request. */
export function hasTooManyPages({ pages = [], photos, doc }: ScratchInput): boolean {
  const attached = [...pages, ...photos.filter(isUsed)].reduce((sum, { base64 }) => sum + base64.length, 0);
  return pages.length > 0 && attached + (doc?.pdf?.length ?? 0) > ATTACHED_CHARS_MAX;
}

export const readLinkOf = ({ url, title, text }: LinkText): ReadLink => ({
  url,
  title: title || undefined,
  text,
});

/** Removes a link and the material that came with it. Product facts that the user typed stay. */
export function withoutLink({ link, ...input }: ScratchInput, told?: ProductFacts): ScratchInput {
  const typed = Object.entries(input.product ?? {}).filter(([key, value]) => told?.[key as 'name'] !== value);
  return {
    ...input,
    photos: input.photos.filter(({ from }) => !from),
    videos: input.videos.filter(({ from }) => !from),
    product: Object.fromEntries(typed),
  };
}

/** A page without a price isn't about a product, so it gives no product facts. */
export function productOfLink(answer: LinkMaterial | LinkText): ProductFacts {
  if (!('facts' in answer) || answer.facts.price === undefined) return {};
  return { ...answer.facts, name: oneLine(answer.title, PRODUCT_NAME_MAX) };
}

export function withLink(input: ScratchInput, answer: LinkMaterial | LinkText): ScratchInput {
  const { photos = [], videos = [] } = 'photos' in answer ? answer : {};
  const from = 'link' as const;
  const typed = Object.entries(input.product ?? {}).filter(([, value]) => value);
  return {
    ...input,
    link: readLinkOf(answer),
    photos: mergePhotos(
      input.photos,
      photos.map((photo) => ({
        ...photoOf(photo, photo.path),
        from,
        product: photo.product,
        space: photo.space,
      })),
    ),
    videos: mergeVideos(
      input.videos,
      videos.map(({ index, ...video }) => ({ ...video, from })),
    ),
    product: { ...productOfLink(answer), ...Object.fromEntries(typed) },
  };
}

/** Adds the items of a ranking to the text as a numbered list, which is how they are sent. */
export function withItems(input: ScratchInput, items: readonly ItemEntry[]): ScratchInput {
  const lines = items.flatMap(({ name, link }, place) => {
    const told = [oneLine(name) || link?.title, oneLine(link?.text, ITEM_TEXT_MAX)].filter(Boolean);
    return told.length > 0 ? `${place + 1}. ${told.join(': ')}` : [];
  });
  return { ...input, text: [input.text, ...lines].join('\n').trim() };
}

function kindsIn({
  text,
  link,
  doc,
  photos,
  videos,
  pages,
  product,
}: ScratchInput): Record<TemplateNeed['kind'], boolean> {
  return {
    photos: photos.some(isUsed) || videos.length > 0,
    video: videos.length > 0,
    text: Boolean(text.trim() || link?.text.trim() || doc || pages?.length),
    price:
      Boolean(product?.name?.trim()) || Number.isInteger(product?.price) || Number.isInteger(product?.sale),
  };
}

export const isEmptyInput = (input: ScratchInput) => !Object.values(kindsIn(input)).includes(true);

export function missingNeeds(
  { needs }: Pick<ScratchTemplate, 'needs'>,
  input: ScratchInput,
  grade: TemplateNeed['need'] = 'required',
): string[] {
  const has = kindsIn(input);
  return needs.filter(({ need, kind }) => need === grade && !has[kind]).map(({ label }) => label);
}

export function inputSummary({ text, link, doc, photos, videos, pages }: ScratchInput): string {
  const letters = text.trim().length + (link?.text.length ?? 0) + (doc?.text?.length ?? 0);
  const used = photos.filter(isUsed).length;
  return [
    letters && `글 ${letters.toLocaleString('ko')}자`,
    used && `사진 ${used}장`,
    doc?.pdf && '문서 1개',
    pages?.length && `주보 ${pages.length}장`,
    videos.length && `영상 ${videos.length}개`,
  ]
    .filter(Boolean)
    .join(' · ');
}

export const FILE_ENDINGS = {
  photo: ['.jpg', '.jpeg', '.png', '.webp', '.gif'],
  video: ['.mp4', '.mov', '.m4v', '.webm', '.mkv'],
  doc: Object.keys(DOC_KINDS),
  unsupportedPhoto: ['.heic', '.heif', '.avif', '.tif', '.tiff', '.bmp', '.dng', '.svg'],
};
export type FileKind = keyof typeof FILE_ENDINGS;

export const fileKindOf = (name: string) =>
  (Object.keys(FILE_ENDINGS) as FileKind[]).find((kind) =>
    FILE_ENDINGS[kind].some((ending) => name.toLowerCase().endsWith(ending)),
  );
