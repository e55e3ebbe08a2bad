/*
 * Shows the details of a folder for reading, and as a form once there is a draft. The draft starts
 * as the very object that was loaded or last saved, and form edits replace it with changed copies.
 * Saving first asks lostBySaving, then hands the starting point and the draft to saveDetailsEdits,
 * whose answer becomes the new state to read. Without a draft the dialog is in its reading view.
 */
import { useState } from 'react'
import { messageOf } from '@/common/basics'
import { type ProjectDetails, renderProjectDetailsMarkdown } from '@/common/details'
import type { ListedProjectFolder } from '@/common/project'
import { loadProjectDetails, projectDetailsImageUrl, saveDetailsEdits } from '@/making/world/details'
import { Button, ErrorBanner, Modal, useLoaded, useTask } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { DetailsForm } from './DetailsForm'
import { lostBySaving } from './lost'

interface ProjectDetailsDialogProps {
  folder: ListedProjectFolder
  onClose: () => void
}

/** What every video of a folder has to know, to read and to change. */
export function ProjectDetailsDialog({ folder, onClose }: ProjectDetailsDialogProps) {
  // The answer of the last save. It goes before what was loaded, so the reading view shows the
  // saved state without loading again.
  const [saved, setSaved] = useState<ProjectDetails | null>(null)
  const [draft, setDraft] = useState<ProjectDetails | null>(null)
  const task = useTask()
  const { busy: saving, error, setError } = task
  const [leaving, setLeaving] = useState(false)
  /** Pictures on their way into the folder: what is saved has them. */
  const [copying, setCopying] = useState(0)
  // A failure ends up in the same error as that of saving, and the banner then takes the place of
  // the loading text.
  const load = () => loadProjectDetails(folder).catch((failure) => setError(messageOf(failure)))
  const loaded = useLoaded(load, folder)
  const details = saved ?? (loaded || null)

  const save = () =>
    task.run(async () => {
      if (!details || !draft) return
      // Throwing here leaves the draft as it is, because the steps that end editing come later;
      // the messages are joined into one error.
      const lost = lostBySaving(draft)
      if (lost.length > 0) throw new Error(lost.join(' '))
      // Both sides of the edit are passed: details is what the draft began with. The draft is
      // cleared only after this has resolved, so a failed save keeps what was typed.
      setSaved(await saveDetailsEdits(folder, details, draft))
      setDraft(null)
    })

  // The error goes too, or the message of a refused save would stay above the reading view.
  const giveUp = () => {
    setDraft(null)
    setError('')
  }
  // Without a draft nothing happens: pictures that finish copying after the edit was given up
  // don't bring the form back.
  const changeDraft = (change: (details: ProjectDetails) => ProjectDetails) =>
    setDraft((known) => known && change(known))
  const buttons = draft ? (
    <>
      <Button variant="ghost" disabled={saving} onClick={giveUp}>
        Abbrechen
      </Button>
      <Button loading={saving || copying > 0} onClick={save}>
        Speichern
      </Button>
    </>
  ) : (
    details && (
      <Button variant="secondary" onClick={() => setDraft(details)}>
        Bearbeiten
      </Button>
    )
  )
  // Closing asks first only if the draft is another object than details. Opening the form changes
  // nothing, so it closes at once; after any edit it asks, even if the text was typed back to what
  // it was.
  return (
    <Modal
      title="Projekt-Details"
      subtitle={folder.name}
      icon="menu_book"
      size="xl"
      busy={saving}
      onClose={() => (draft && draft !== details ? setLeaving(true) : onClose())}
      headerActions={buttons}
    >
      <ErrorBanner error={error} />
      {!details && !error && <p className="py-10 text-center text-muted">Lädt…</p>}
      {details && !draft && <ReadingView details={details} folderPath={folder.path} />}
      {draft && <DetailsForm folder={folder} details={draft} onChange={changeDraft} onCopying={setCopying} />}
      {leaving && (
        <Modal
          title="Änderungen verwerfen?"
          variant="plain"
          onClose={() => setLeaving(false)}
          cancelLabel="Weiter bearbeiten"
          confirmLabel="Verwerfen"
          onConfirm={onClose}
        />
      )}
    </Modal>
  )
}

/**
 * Puts the pictures of all characters, places and objects in one strip, each with the name of its
 * entry, and leaves them out of the rendered text so that they don't show twice.
 */
function ReadingView({ details, folderPath }: { details: ProjectDetails; folderPath: string }) {
  const pictures = [...details.characters, ...details.places, ...details.objects].flatMap(
    ({ name, images }) =>
      images.map((image) => ({ name, image, address: projectDetailsImageUrl(folderPath, image)! })),
  )
  return (
    <>
      {pictures.length > 0 && (
        <div className="flex shrink-0 gap-2 overflow-x-auto pb-1">
          {pictures.map(({ name, image, address }) => (
            <figure key={image} className="w-24 shrink-0">
              <img src={address} alt={name} className="aspect-2/3 w-full rounded-lg object-cover" />
              <figcaption className="mt-1 truncate text-center text-[11px] text-muted">{name}</figcaption>
            </figure>
          ))}
        </div>
      )}
      <Markdown text={renderProjectDetailsMarkdown(details, { images: false })} />
      <p className="text-xs text-muted">
        Gespeichert als PROJECT_DETAILS.md im Ordner. Jedes Auto-Video in diesem Ordner liest diese Details,
        bevor es schreibt, und ergänzt sie danach.
      </p>
    </>
  )
}
