import { useEffect, useState } from 'react';

const fontFaceName = (file: string) => `own-${file.replace(/[^\w가-힣]/g, '-')}`;

/** Returns a value for `font-family`. The page's own font draws letters that this font lacks. */
export const fontFamilyOf = (file: string) => `${fontFaceName(file)}, "Pretendard Variable"`;

/** Loaded fonts by file. File names contain a digest, so the same name is always the same font. */
const faces = new Map<string, Promise<boolean>>();

async function loadFace(file: string): Promise<boolean> {
  const [bytes] = (await qxDesktop!.shorts.stage.fonts(file)).fonts;
  if (bytes) document.fonts.add(await new FontFace(fontFaceName(file), new Uint8Array(bytes)).load());
  return bytes !== undefined;
}

/** Loads a font and returns whether it can be used. Never throws. */
export function ensureFace(file: string): Promise<boolean> {
  const face = faces.get(file) ?? loadFace(file).catch(() => false);
  faces.set(file, face);
  return face;
}

/** `files` has one file name per line. Returns the files whose fonts are loaded. */
export function useFontFaces(files: string): ReadonlySet<string> {
  const [loaded, setLoaded] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => {
    let isShown = true;
    for (const file of files.split('\n').filter(Boolean)) {
      void ensureFace(file).then(
        (isThere) => isThere && isShown && setLoaded((had) => new Set(had).add(file)),
      );
    }
    return () => {
      isShown = false;
    };
  }, [files]);
  return loaded;
}
