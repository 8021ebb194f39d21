import { type ReactNode, useState } from 'react';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { Layer } from '#shared/project/project-types.ts';

/** Shows a picture layer's picture. Other layers and unreadable pictures show `icon`. */
export function LayerPicture({ layer, icon }: { layer: Layer; icon: ReactNode }) {
  const [unreadPath, setUnreadPath] = useState('');
  if (layer.kind !== 'image' || layer.path === unreadPath) return icon;
  const src = mediaSrc(createMediaProtocolUrl(layer.path));
  return (
    <img src={src} alt="" draggable={false} decoding="async" onError={() => setUnreadPath(layer.path)} />
  );
}
