/** Exports a single clip: it chooses the place, renders the film, and runs the steps that follow. */
import { dirname } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { pushToAsker } from '#bridge/push.ts';
import { clipOf } from '#media/export-name.ts';
import { NO_CUTS_TEXT } from '#render/cover-rules.ts';
import type { RenderShortPayloadToFile } from '#render/encode/render-file.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { FinishFilm } from './finish-film.ts';
import type { FinishedFilms } from './notices.ts';
import type { RenderShortAnswer, RenderShortOptions } from './requests.ts';
import { savingInto } from './save-failure.ts';
import type { SavePlaces } from './save-places.ts';

export interface SingleExportServices {
  savePlaces: Pick<SavePlaces, 'askShortSavePath' | 'takeTicket'>;
  renderShortPayloadToFile: RenderShortPayloadToFile;
  jobBoard: Pick<JobBoard, 'track' | 'progress'>;
  finishFilm: FinishFilm;
  showShortsRenderNotification(films: FinishedFilms): void;
}

export function createSingleExport(services: SingleExportServices) {
  const { savePlaces, renderShortPayloadToFile, jobBoard, finishFilm } = services;

  return async function renderShort(
    event: AskerEvent,
    payload: RenderPayload,
    options: { readonly [Field in keyof RenderShortOptions]?: unknown },
  ): Promise<RenderShortAnswer> {
    const { videoPath, candidate } = payload;
    if (typeof videoPath !== 'string' || !videoPath) throw new Error(NO_CUTS_TEXT);

    const { saveTicket, projectId, library } = options;
    const { path: wanted, isNew } =
      typeof saveTicket === 'string' && saveTicket
        ? (savePlaces.takeTicket(saveTicket) ?? {})
        : { path: await savePlaces.askShortSavePath(asRecord(candidate)?.title, clipOf(library)) };
    if (!wanted) return { canceled: true };

    const job = {
      kind: 'render',
      projectId: isValidId(projectId) ? projectId : null,
      title: candidate?.title,
      phase: '1/1',
      waiting: true,
    } as const;
    const rendering = jobBoard.track<RenderResult>(
      job,
      (id) =>
        renderShortPayloadToFile(payload, wanted, {
          dropTempDir: true,
          isNew,
          onProgress(progress) {
            jobBoard.progress(id, { percent: progress.percent, started: true });
            pushToAsker(event, 'qx:shorts:render-progress', { ...progress, index: 0, count: 1 });
          },
        }),
      () => ({ ok: true }),
    );
    const result = await savingInto(dirname(wanted), rendering);
    const { outputPath } = result;
    const label = await finishFilm({ outputPath, payload, meta: library, result });
    services.showShortsRenderNotification({ outputPath });
    return { canceled: false, ...result, outputUrl: createMediaProtocolUrl(outputPath), ...label };
  };
}
