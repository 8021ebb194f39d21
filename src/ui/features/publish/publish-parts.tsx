import { Send } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { LibraryItem } from '#exports/library/requests.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Slots } from '#ui/places/feature.ts';
import { finishedUploads, finishReExport, isPublishable, publishFromLibrary } from './hand-off.ts';
import { PUBLISH } from './ko-publish.ts';
import { publishing } from './publish-store.ts';

export function PublishPicked({ items }: { items: readonly LibraryItem[] }) {
  return (
    <Button
      data-publish-picked
      kind="main"
      icon={<Send size={15} />}
      off={!items.some(isPublishable) && PUBLISH.noFile}
      onClick={() => publishFromLibrary(items)}
    >
      {PUBLISH.title}
    </Button>
  );
}

export function PublishBatch({ projectId, clipIds, onLeave }: Slots['batch-done']) {
  const [isUnlisted, setUnlisted] = useState(false);
  const hand = async () => {
    const rows = await finishedUploads(projectId, clipIds);
    setUnlisted(rows.length === 0);
    if (rows.length === 0) return;
    onLeave();
    await publishFromLibrary(rows);
  };
  return (
    <Button off={isUnlisted && PUBLISH.notListed} onClick={hand}>
      {PUBLISH.control}
    </Button>
  );
}

/** Runs the export that the publish page has requested, as soon as its clip is open. */
export function ReExport() {
  const ticket = useStore(publishing, (state) => state.ticket);
  const isOpen = useStore(
    editor,
    ({ project, clip }) => project.id === ticket?.projectId && clip?.id === ticket.clipId,
  );
  useEffect(() => {
    if (ticket && isOpen) void finishReExport(ticket);
  }, [ticket, isOpen]);
  return null;
}
