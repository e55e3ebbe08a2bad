/*
 * Lists the project's media by kind and hands the clicked item to `onSelect`. That call runs
 * inside a task: while it lasts, the tiles are disabled and the title says so, and an error is
 * shown in the dialog itself. Each tile gets its picture from `MediumPicture`.
 */
import { listedMedia, type MediaItem, type MediaKind } from '@/common/project'
import { explainFailure } from '@/making/world/services'
import { useEditorSelector } from '@/ui/editor/state'
import { ErrorBanner, Icon, Modal, PlainButton, useTask } from '@/ui/shell/kit'
import { useThumbnail } from './thumbnails'

/**
 * The labels serve as headings and as part of the sentence for an empty kind, as in "Keine
 * Bild-Dateien importiert". The Record type demands an entry for each MediaKind.
 */
const MEDIA_TYPE_LABELS: Record<MediaKind, { label: string; color: string }> = {
  video: { label: 'Video', color: 'var(--color-clip-video)' },
  image: { label: 'Bild', color: 'var(--color-clip-image)' },
  audio: { label: 'Audio', color: 'var(--color-clip-audio)' },
}

interface MediaPickerDialogProps {
  filterTypes?: readonly MediaKind[]
  /** The dialog stays until it is ready: what comes next may need it. */
  onSelect: (item: MediaItem) => unknown
  onClose: () => void
  title?: string
}

/**
 * Draws an icon for the kind as long as the item has no thumbnail, and always a note for audio.
 */
export function MediumPicture({ item }: { item: MediaItem }) {
  // Stands before the returns because hooks must run on every render, so it is called for audio,
  // too. Its result isn't used: the picture is read from the item.
  useThumbnail(item)
  if (item.type === 'audio') return <Icon name="music_note" size={24} className="text-muted" />
  if (item.thumbnail) return <img src={item.thumbnail} alt="" className="size-full object-cover" />
  return <Icon name={item.type === 'image' ? 'image' : 'movie'} size={24} className="text-muted" />
}

/** The project's media by type; a click hands one back. */
export function MediaPickerDialog(props: MediaPickerDialogProps) {
  // The order of `filterTypes` is also the order of the sections.
  const { filterTypes = ['video', 'image', 'audio'], title = 'Medien auswählen', onClose } = props
  const media = useEditorSelector((state) => state.media)
  const { busy, error, run } = useTask(explainFailure)
  // The async wrapper turns an error thrown at once by `onSelect` into a rejection, like that of a
  // promise, so both reach `run`. The dialog closes only if `run` gives something truthy.
  const select = async (item: MediaItem) => (await run(async () => props.onSelect(item))) && onClose()
  return (
    <Modal title={busy ? 'Wird gelesen…' : title} icon="perm_media" width={480} busy={busy} onClose={onClose}>
      <ErrorBanner error={error} />
      {filterTypes.map((type) => {
        const { label, color } = MEDIA_TYPE_LABELS[type]
        // A kind without items keeps its heading, with a sentence in place of the grid and no
        // count.
        const items = listedMedia(media).filter((item) => item.type === type)
        return (
          <section key={type}>
            <h3 className="mb-2 flex items-center gap-2 font-medium text-xs">
              <span className="size-2 rounded-full" style={{ background: color }} />
              {label}
              {items.length > 0 && <span className="text-muted">({items.length})</span>}
            </h3>
            {items.length === 0 ? (
              <p className="text-muted text-xs">Keine {label}-Dateien importiert</p>
            ) : (
              <div className="grid grid-cols-[repeat(auto-fill,minmax(80px,1fr))] gap-2">
                {items.map((item) => (
                  <PlainButton
                    key={item.id}
                    title={item.name}
                    disabled={busy}
                    onClick={() => void select(item)}
                    className="group/tile relative flex aspect-square items-center justify-center overflow-hidden rounded-lg bg-surface-3"
                  >
                    <MediumPicture item={item} />
                    <span className="absolute inset-x-0 bottom-0 truncate bg-scrim px-1.5 py-0.5 text-left text-[11px]">
                      {item.name}
                    </span>
                    <span className="absolute inset-0 flex items-center justify-center bg-scrim opacity-0 transition-opacity group-hover/tile:opacity-100 group-focus-visible/tile:opacity-100">
                      <Icon name="check" size={24} />
                    </span>
                  </PlainButton>
                ))}
              </div>
            )}
          </section>
        )
      })}
    </Modal>
  )
}
