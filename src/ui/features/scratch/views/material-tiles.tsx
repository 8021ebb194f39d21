import { Film, Newspaper, Tag, X } from 'lucide-react';
import {
  isUsed,
  mergePhotos,
  photoOfSlice,
  type ScratchInput,
  type ScratchPhoto,
} from '#editing/scratch/asking/input.ts';
import { SCRATCH_PHOTOS_MAX } from '#shared/scratch/read-types.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Switch } from '#ui/kit/controls/fields.tsx';
import { editInput } from '../flow/page-state.ts';
import { INPUT, PHOTO_KIND_NAMES } from '../ko-scratch.ts';
import { jpegUrl } from './parts.tsx';
import styles from './scratch.module.css';

type Photos = ScratchInput['photos'];

function PhotoTile({ photos, index }: { photos: Photos; index: number }) {
  const photo = photos[index]!;
  const edit = (change: Partial<ScratchPhoto>) =>
    editInput({ photos: photos.with(index, { ...photo, ...change }) });
  return (
    <li className={styles.tile} data-off={!isUsed(photo) || undefined}>
      <img src={jpegUrl(photo.base64)} alt="" draggable={false} />
      {photo.kind && <small>{PHOTO_KIND_NAMES[photo.kind]}</small>}
      <IconButton
        icon={<X size={14} />}
        label={INPUT.dropPhoto(index + 1)}
        onClick={() => editInput({ photos: photos.toSpliced(index, 1) })}
      />
      <div>
        <Switch label={INPUT.photoSwitch(index + 1)} on={isUsed(photo)} onToggle={(use) => edit({ use })} />
        <Button
          kind="quiet"
          icon={<Tag size={13} />}
          aria-label={INPUT.markProduct(index + 1)}
          pressed={photo.product === true}
          onClick={() => edit({ product: !photo.product })}
        >
          {INPUT.productMark}
        </Button>
      </div>
    </li>
  );
}

function Slices({ photos }: { photos: Photos }) {
  const slices = photos.flatMap((photo) => photo.slices?.map((slice) => photoOfSlice(slice, photo)) ?? []);
  if (slices.length === 0) return null;
  return (
    <div className={styles.slices}>
      {slices.map((slice, place) => {
        const others = photos.filter(({ path }) => path !== slice.path);
        const isTaken = others.length < photos.length;
        const isFull = others.length >= SCRATCH_PHOTOS_MAX;
        return (
          <button
            key={slice.path}
            type="button"
            aria-label={INPUT.slice(place + 1)}
            aria-pressed={isTaken}
            disabled={isFull}
            title={isFull ? INPUT.photosFull : undefined}
            onClick={() => editInput({ photos: isTaken ? others : mergePhotos(photos, [slice]) })}
          >
            <img src={jpegUrl(slice.base64)} alt="" draggable={false} />
          </button>
        );
      })}
      <p className={styles.note}>{INPUT.slices}</p>
    </div>
  );
}

export function MaterialTiles({ input: { photos, videos, pages = [] } }: { input: ScratchInput }) {
  if (photos.length + videos.length + pages.length === 0) return null;
  return (
    <>
      <ul className={styles.tiles}>
        {photos.map(({ path }, index) => (
          <PhotoTile key={path} photos={photos} index={index} />
        ))}
        {videos.map(({ path, seconds, clips }, index) => (
          <li key={path} className={styles.tile}>
            <img src={jpegUrl(clips.find(({ frame }) => frame)?.frame)} alt="" draggable={false} />
            <IconButton
              icon={<X size={14} />}
              label={INPUT.dropVideo(index + 1)}
              onClick={() => editInput({ videos: videos.toSpliced(index, 1) })}
            />
            <div className="figures">
              <Film size={14} />
              {INPUT.video(seconds, clips.length)}
            </div>
          </li>
        ))}
        {pages.map(({ path, base64 }, index) => (
          <li key={path} className={styles.tile}>
            <img src={jpegUrl(base64)} alt="" draggable={false} />
            <small>{INPUT.bulletin(index + 1)}</small>
            <IconButton
              icon={<X size={14} />}
              label={INPUT.dropBulletin(index + 1)}
              onClick={() => editInput({ pages: pages.toSpliced(index, 1) })}
            />
            <div>
              <Newspaper size={14} />
              {INPUT.bulletinUse}
            </div>
          </li>
        ))}
      </ul>
      <Slices photos={photos} />
    </>
  );
}
