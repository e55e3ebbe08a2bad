/*
 * Offers a button that saves an analysis record along with its video file and a readable summary.
 * The list of saved items decides whether the button is active, by matching the medium's id, the
 * part and the date. Nothing is rendered for a medium without a file path.
 */
import type { Vdm2Record } from '@/common/analysis'
import { messageOf } from '@/common/basics'
import { filePathOf } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { buildMarkdownReport } from '@/making/analysis'
import { saveItem } from '@/making/chat/saved'
import { describeVideoAt } from '@/making/generation'
import { useSavedItems } from '@/ui/ai/chat/saved'
import { Button, Icon, useTask } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

/**
 * Written to the source of a saved item and compared when looking for it. Both must use the same
 * value, or a saved analysis would not be recognised.
 */
const PART = 'analysis'

/** Keeps an analysis together with its video, so that films and chats can start from it. */
export function SaveAnalysis({ item, record }: { item: MediaItem; record: Vdm2Record }) {
  const { id, name } = item
  const { busy, run } = useTask()
  // One that was made anew can be saved, too.
  const isOlder = (savedAt: string) => Date.parse(savedAt) < Date.parse(record.createdAt ?? '')
  // A copy saved at 10:00 is older than a record made at 11:00 and doesn't count; one saved at
  // 12:00 does. If a date can't be parsed, the comparison is false and the copy counts as current.
  // While the list is still undefined so is this, and the button stays disabled.
  const isSaved = useSavedItems()?.some(
    ({ source, createdAt }) => source.requestId === id && source.part === PART && !isOlder(createdAt),
  )
  const path = filePathOf(item.path || item.url)
  // Comes after the hooks, which React needs in the same order on each render.
  if (!path) return null
  const save = async () => {
    try {
      // Done before saving, so if the video can't be described, nothing is saved.
      const { thumbnailUrl } = await describeVideoAt(path, name)
      // Goes into the item twice: as its summary and inside the payload beside the record's own
      // fields.
      const summary = buildMarkdownReport(record, { toc: false, includeEmpty: false })
      await saveItem({
        kind: 'target_analysis',
        name: `Ziel: ${name}`,
        payload: JSON.stringify({ ...record, deep_analysis_markdown: summary }),
        files: [{ role: 'video', path, uploadName: name }],
        thumbnail: thumbnailUrl,
        summary,
        source: { requestId: id, part: PART, prompt: '' },
      })
    } catch (error) {
      globalToast.error(`Speichern fehlgeschlagen: ${messageOf(error)}`)
    }
  }
  return (
    <Button
      variant="ghost"
      size="md"
      disabled={busy || isSaved !== false}
      title={isSaved ? 'Gespeichert — liegt im Dashboard unter „Gespeichert“' : undefined}
      onClick={() => void run(save)}
    >
      <Icon name={isSaved ? 'bookmark_added' : 'bookmark_add'} />
      {isSaved ? 'Gespeichert' : 'Analyse speichern'}
    </Button>
  )
}
