/**
 * The pages of a connected Facebook account. Their pictures are sent as data addresses, so that the page loads nothing
 * from other sites.
 */
import { readCapped } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, textOf, textUpTo } from '#shared/record.ts';
import type { FacebookAnswer, FacebookPage, FacebookPost } from './requests.ts';
import type { Gateway, Outcome } from './social-gateway.ts';

const PICTURE_DOMAINS = ['facebook.com', 'fbcdn.net', 'fbsbx.com'];
const PICTURE_TYPES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp'];
const PICTURE_MAX_BYTES = 2 * 1024 * 1024;
const PICTURE_TIMEOUT_MS = 8000;
const PERMALINK = /^https:\/\/([a-z0-9-]+\.)*facebook\.com\//;
const MAX_PAGES = 100;
const MAX_POSTS = 10;

const isPageId = (value: unknown): value is string => typeof value === 'string' && /^\d{1,32}$/.test(value);

function isPictureUrl(value: unknown): value is string {
  if (typeof value !== 'string' || !URL.canParse(value)) return false;
  const { protocol, hostname } = new URL(value);
  return protocol === 'https:' && PICTURE_DOMAINS.some((domain) => `.${hostname}`.endsWith(`.${domain}`));
}

function refusalOf({ status, error }: Outcome): string {
  if (status === 403 && error === 'facebook_pending') return 'held';
  if (status === 409) return error === 'busy' ? 'busy' : 'reconnect';
  return status === 404 && !error ? 'unsupported' : 'failed';
}

export function createFacebookPages({ request }: Gateway, fetchImpl: typeof fetch) {
  async function facebookPictureData(url: unknown): Promise<string | null> {
    if (!isPictureUrl(url)) return null;
    try {
      const response = await fetchImpl(url, { signal: AbortSignal.timeout(PICTURE_TIMEOUT_MS) });
      const type = response.headers.get('content-type')?.split(';')[0]?.trim() ?? '';
      const isWanted = response.ok && isPictureUrl(response.url || url) && PICTURE_TYPES.includes(type);
      const bytes = await readCapped(response, isWanted ? PICTURE_MAX_BYTES : 0);
      return bytes?.length ? `data:${type};base64,${Buffer.from(bytes).toString('base64')}` : null;
    } catch {
      return null;
    }
  }

  async function pageOf(value: unknown): Promise<FacebookPage | null> {
    const { id, name, picture } = asRecord(value) ?? {};
    return isPageId(id)
      ? { id, name: textUpTo(name, 80), picture: await facebookPictureData(picture) }
      : null;
  }

  async function postOf(value: unknown): Promise<FacebookPost | null> {
    const { id, message, createdTime, picture, permalink } = asRecord(value) ?? {};
    if (!textOf(id)) return null;
    return {
      id: textUpTo(id, 80),
      message: textUpTo(message, 500),
      createdTime: Number.isNaN(Date.parse(textOf(createdTime))) ? '' : textOf(createdTime),
      picture: await facebookPictureData(picture),
      permalink: PERMALINK.test(textOf(permalink)) ? textOf(permalink) : '',
    };
  }

  const cleaned = async <Row>(rows: unknown[], max: number, clean: (row: unknown) => Promise<Row | null>) =>
    (await Promise.all(rows.slice(0, max).map(clean))).filter((row) => row !== null);

  return async (asked: { accountId: string; action: unknown; pageId: unknown }): Promise<FacebookAnswer> => {
    const { accountId, action } = asked;
    const pageId = action === 'select' ? asked.pageId : undefined;
    const isAction = action === 'list' || action === 'posts' || isPageId(pageId);
    if (!accountId || !isAction) return failed('failed');
    const outcome = await request('/api/social/facebook-pages', { accountId, action, pageId });
    if (outcome.status !== 200) return failed(refusalOf(outcome));
    const { pages, currentPageId, account, posts } = outcome.body;
    if (action === 'list') {
      if (!Array.isArray(pages)) return failed('failed');
      return {
        ok: true,
        pages: await cleaned(pages, MAX_PAGES, pageOf),
        currentPageId: textOf(currentPageId),
      };
    }
    const page = await pageOf(outcome.body.page);
    const id = asRecord(account)?.id;
    if (page && action === 'select' && typeof id === 'string') return { ok: true, accountId: id, page };
    if (page && action === 'posts' && Array.isArray(posts))
      return { ok: true, page, posts: await cleaned(posts, MAX_POSTS, postOf) };
    return failed('failed');
  };
}
