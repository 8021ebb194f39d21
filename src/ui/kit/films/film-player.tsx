import { mediaSrc } from '#shared/media-src.ts';

interface FilmPlayerProps {
  url: string;
  autoPlay?: boolean;
  className?: string;
}

/**
 * A video with the browser's own controls but without its context menu, which isn't in Korean and can't save the file.
 */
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
