/*
 * Shows the pictures of one entry and lets more be added or taken out. Adding goes from the file
 * dialog through copying into the folder to onChange, which appends the new paths to the list as
 * it is by then. The owner is told through onCopying how many copies are under way. Taking a
 * picture out only removes its path from the list; nothing here deletes the file.
 */
import { useState } from 'react'
import { extensionsOf } from '@/common/media'
import type { ListedProjectFolder } from '@/common/project'
import { desktop } from '@/host/bridge'
import { addProjectDetailsImages, projectDetailsImageUrl } from '@/making/world/details'
import { SmallButton, SmallIconButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

export interface EntityPicturesProps {
  folder: ListedProjectFolder
  /** Their files are named after it. */
  id: string
  name: string
  images: readonly string[]
  /** Of the pictures as they are by then: copying takes its time. */
  onChange: (change: (images: readonly string[]) => string[]) => void
  /**
   * Gets a change of a count, not a yes or no: several entries can copy at the same time, and the
   * first to finish must not report the others as done.
   */
  onCopying: (change: (count: number) => number) => void
}

/** What somebody or something looks like; the pictures are copied into the folder. */
export function EntityPictures({ folder, id, name, images, onChange, onCopying }: EntityPicturesProps) {
  const [busy, setBusy] = useState(false)
  const add = async () => {
    const paths = await desktop().dialog.openFile({
      title: `Bilder: ${name || 'ohne Namen'}`,
      filters: [{ name: 'Bilder', extensions: extensionsOf('image') }],
      properties: ['openFile', 'multiSelections'],
    })
    // Leaves before the count goes up, so a dialog without a choice has nothing to take back.
    if (paths.length === 0) return
    setBusy(true)
    onCopying((count) => count + 1)
    // Films tell by it which of them came together.
    const together = `${id}-${crypto.randomUUID().slice(0, 8)}`
    // With the id c1 and the random part 1a2b3c4d, two pictures are named c1-1a2b3c4d__0 and
    // c1-1a2b3c4d__1.
    const named = paths.map((sourcePath, at) => ({ sourcePath, name: `${together}__${at}` }))
    // The count goes down after a failure too, otherwise the dialog's save button would go on
    // showing that it is loading.
    const added = await addProjectDetailsImages(folder, named).finally(() => {
      setBusy(false)
      onCopying((count) => count - 1)
    })
    // A null stands for a picture that was not copied; the others are still added below.
    if (added.includes(null)) globalToast.error('Nicht alle Bilder konnten in den Ordner kopiert werden.')
    onChange((known) => [...known, ...added.filter((path) => path !== null)])
  }
  return (
    <div className="col-span-full flex flex-col gap-1.5 text-xs text-muted">
      Bilder
      <div className="flex flex-wrap items-center gap-2">
        {images.map((image) => (
          <div key={image} className="relative w-16">
            <img
              src={projectDetailsImageUrl(folder.path, image)!}
              alt={name}
              className="aspect-2/3 w-full rounded-md object-cover"
            />
            <SmallIconButton
              icon="close"
              title="Bild entfernen"
              className="absolute top-1 right-1 bg-surface-2/80!"
              onClick={() => onChange((known) => known.filter((other) => other !== image))}
            />
          </div>
        ))}
        <SmallButton loading={busy} onClick={() => void add()}>
          + Bild
        </SmallButton>
      </div>
    </div>
  )
}
