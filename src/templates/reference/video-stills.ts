// Loads the public stills of a short and its channel's name from the video site. The video itself is never downloaded.
import { httpCall } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import { webUrlOf } from '#shared/web-url.ts';
import { isReferenceImage, type ReferenceImage } from './reference-images.ts';

const MAIN_ORIGIN = 'https://www.youtube.com';
const STILLS_ORIGIN = 'https://i.ytimg.com';
const YOUTUBE_ID = /^[A-Za-z0-9_-]{11}$/;
const FRAME_LIMITS = { timeoutMs: 15_000, maxBytes: 880 * 1024, raw: true };
const AUTHOR_LIMITS = { timeoutMs: 8000 };

export function youtubeVideoId(link: unknown): string | null {
  const url = webUrlOf(link);
  const host = url?.hostname.replace(/^(?:www|m)\./, '');
  let id: string | null | undefined;
  if (host === 'youtu.be') id = url!.pathname.split('/').find(Boolean);
  else if (host === 'youtube.com') {
    const { pathname, searchParams } = url!;
    id =
      pathname === '/watch' ? searchParams.get('v') : /^\/(?:shorts|live|embed)\/([^/]+)/.exec(pathname)?.[1];
  }
  return id && YOUTUBE_ID.test(id) ? id : null;
}

export type VideoStills = ReturnType<typeof createVideoStills>;

/** `devOrigin` replaces the site's hosts, so that development runs can use a fake server. */
export function createVideoStills({ devOrigin = '', fetchImpl = fetch } = {}) {
  async function fetchImage(id: string, name: string): Promise<ReferenceImage[]> {
    const url = `${devOrigin || STILLS_ORIGIN}/vi/${id}/${name}.jpg`;
    const answer = await httpCall(fetchImpl, url, {}, FRAME_LIMITS);
    if (answer.kind !== 'ok') return [];
    const mimeType = answer.headers.get('content-type')?.split(';')[0]?.trim();
    const image = { mimeType, data: Buffer.from(answer.bytes).toString('base64') };
    return mimeType === 'image/jpeg' && isReferenceImage(image) ? [image] : [];
  }

  return {
    /** Returns the available vertical frames, or else one horizontal frame, or else none. */
    async fetchYoutubeFrames(id: string): Promise<ReferenceImage[]> {
      let frames = (await Promise.all(['oar1', 'oar2', 'oar3'].map((name) => fetchImage(id, name)))).flat();
      for (const name of ['maxresdefault', 'hqdefault']) {
        if (frames.length === 0) frames = await fetchImage(id, name);
      }
      return frames;
    },

    async fetchYoutubeAuthor(id: string): Promise<string | null> {
      const query = new URLSearchParams({ url: `${MAIN_ORIGIN}/shorts/${id}`, format: 'json' });
      const answer = await httpCall(
        fetchImpl,
        `${devOrigin || MAIN_ORIGIN}/oembed?${query}`,
        {},
        AUTHOR_LIMITS,
      );
      const name = answer.kind === 'ok' && asRecord(answer.body)?.author_name;
      return (typeof name === 'string' && name.replace(/\s+/g, ' ').trim()) || null;
    },
  };
}
