// The user's fonts as faces of the page, so that a sample is written in the font itself.
import { useEffect, useState } from 'react';

const fontFaceName = (file: string) => `own-${file.replace(/[^\w가-힣]/g, '-')}`;

/** For `font-family`. The page's own font draws the letters that this one lacks. */
export const fontFamilyOf = (file: string) => `${fontFaceName(file)}, "Pretendard Variable"`;

/** By file. A stored font's name holds its digest, so the same name is the same face. */
const faces = new Map<string, Promise<boolean>>();

async function loadFace(file: string): Promise<boolean> {
  const [bytes] = (await qxDesktop!.shorts.stage.fonts(file)).fonts;
  if (bytes) document.fonts.add(await new FontFace(fontFaceName(file), new Uint8Array(bytes)).load());
  return bytes !== undefined;
}

/** Whether the font can be used now. Never fails. */
export function ensureFace(file: string): Promise<boolean> {
  const face = faces.get(file) ?? loadFace(file).catch(() => false);
  faces.set(file, face);
  return face;
}

/** `files`: one in each line. Answers those whose face is there. */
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
