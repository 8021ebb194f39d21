// Decodes single frames of animated stickers. An image element would play them at its own pace.

interface Entry {
  decoder: ImageDecoder | null;
  shown: { index: number; frame: VideoFrame } | null;
  pending: boolean;
  failed: boolean;
  want: number;
}

async function openDecoder(url: string): Promise<ImageDecoder> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`status ${response.status}`);
  const decoder = new ImageDecoder({ data: await response.arrayBuffer(), type: 'image/png' });
  await decoder.tracks.ready;
  return decoder;
}

export function createApngFrameCache(onFrame: () => void) {
  const entries = new Map<string, Entry>();
  let isDead = false;

  const close = (entry: Entry) => {
    entry.shown?.frame.close();
    entry.decoder?.close();
    Object.assign(entry, { shown: null, decoder: null });
  };

  /** Decodes one frame at a time, and then the latest requested one. */
  const decode = async (url: string, entry: Entry) => {
    entry.pending = true;
    try {
      entry.decoder ??= await openDecoder(url);
      while (!isDead && entry.shown?.index !== entry.want) {
        const index = entry.want;
        const { image } = await entry.decoder.decode({ frameIndex: index });
        entry.shown?.frame.close();
        entry.shown = { index, frame: image };
        onFrame();
      }
    } catch {
      entry.failed = true;
    }
    entry.pending = false;
    if (isDead || entry.failed) close(entry);
  };

  return {
    /** Returns the decoded frame, or an earlier one while it is still being decoded. */
    frameAt(url: string, frameIndex: number): VideoFrame | null {
      if (isDead) return null;
      const entry = entries.get(url) ?? {
        decoder: null,
        shown: null,
        pending: false,
        failed: false,
        want: 0,
      };
      entries.set(url, entry);
      entry.want = frameIndex;
      if (!entry.pending && !entry.failed && entry.shown?.index !== frameIndex) void decode(url, entry);
      return entry.shown?.frame ?? null;
    },
    dispose(): void {
      isDead = true;
      for (const entry of entries.values()) close(entry);
      entries.clear();
    },
  };
}
