/** Joins the finished parts: cover picture, opening video, title card, clip, closing card and closing video. */

import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { TITLE_CARD_DURATION_SECONDS } from '#timing/playback-speed.ts';
import { endingCardOptions } from './cards.ts';
import type { ClipMaker } from './clip-join.ts';
import type { JoinedClip } from './encode-args.ts';
import { type EncodeSettings, type RenderProfile, settingsAroundBody } from './encode-settings.ts';
import type { FileRenderServices } from './render-file.ts';
import { writeTitleCard } from './title-card.ts';

/** The parts besides the clip itself. Subtitle files use them to compute their times. */
interface FilmParts {
  drawThumbnail: (() => Promise<string>) | null;
  introVideo: string | null;
  endingVideo: string | null;
}

interface Assembly extends FilmParts {
  payload: RenderPayload;
  plan: RenderPlan;
  profile: RenderProfile;
  settings: EncodeSettings;
  coverBackground: string;
  body: JoinedClip;
  writeAssSubtitles: FileRenderServices['writeAssSubtitles'];
  tempDir: string;
  outputPath: string;
  warnings: Set<string>;
}

export function needsAssembly(plan: RenderPlan, parts: FilmParts): boolean {
  return Boolean(
    plan.introCoverEnabled ||
      plan.endingPayload ||
      parts.drawThumbnail ||
      parts.introVideo ||
      parts.endingVideo,
  );
}

export async function assembleFilm(clips: ClipMaker, assembly: Assembly): Promise<void> {
  const { payload, plan, tempDir, warnings, writeAssSubtitles } = assembly;
  const { renderSize, playRes, titlePayload: title, endingPayload: ending } = plan;
  const settings = settingsAroundBody(payload, assembly.profile, assembly.settings);

  const attached = async (videoPath: string | null, name: 'intro' | 'outro') => {
    if (!videoPath) return null;
    const video = { videoPath, renderSize };
    const clip = await clips.createOutroVideoClip(tempDir, `${name}-video.mov`, video, settings);
    if (!clip) warnings.add(`${name}-video-unavailable`);
    return clip;
  };

  const film = [
    assembly.drawThumbnail &&
      (await clips.createStillClip(
        tempDir,
        'thumbnail-still.mov',
        { imagePath: await assembly.drawThumbnail(), renderSize },
        settings,
      )),
    await attached(assembly.introVideo, 'intro'),
    plan.introCoverEnabled &&
      title &&
      (await clips.createCardClip(
        tempDir,
        'intro-card.mov',
        {
          durationSeconds: TITLE_CARD_DURATION_SECONDS,
          textPath: await writeTitleCard(writeAssSubtitles, tempDir, {
            title,
            payload,
            playRes,
            seconds: TITLE_CARD_DURATION_SECONDS,
          }),
          fadeOut: true,
          background: assembly.coverBackground,
          renderSize,
          playRes,
        },
        settings,
      )),
    assembly.body,
    ending &&
      (await clips.createCardClip(
        tempDir,
        'ending-card.mov',
        { ...endingCardOptions(ending, payload, { playRes }), renderSize },
        settings,
      )),
    await attached(assembly.endingVideo, 'outro'),
  ].filter((clip) => clip !== null && clip !== false);
  await clips.concatRenderedClips(tempDir, film, assembly.outputPath, assembly.settings);
}
