import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { mediaSrc } from '#shared/media-src.ts';

/** The user's own picture around the video. */
export function LookGround({
  picture,
  className,
}: {
  picture: { path: string; dim: number };
  className?: string;
}) {
  return (
    <img
      className={className}
      src={mediaSrc(createMediaProtocolUrl(picture.path))}
      style={{ filter: `brightness(${1 - picture.dim})` }}
      alt=""
      loading="lazy"
      draggable={false}
    />
  );
}
