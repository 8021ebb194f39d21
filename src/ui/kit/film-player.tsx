import { mediaSrc } from '#shared/media-src.ts';

interface FilmPlayerProps {
  url: string;
  autoPlay?: boolean;
  className?: string;
}

/** A film with the browser's own buttons, but without its menu: that speaks another language and saves nothing. */
export function FilmPlayer({ url, ...rest }: FilmPlayerProps) {
  return (
    <video
      src={mediaSrc(url)}
      controls
      controlsList="nodownload noplaybackrate noremoteplayback"
      disablePictureInPicture
      {...rest}
    />
  );
}
