/*
 * Shows how far saving has come, followed by the notes that features add. The saver's status tells
 * of running, finished and failed saves, while unsaved changes are asked for separately; together
 * they choose one note.
 */
import { useSyncExternalStore } from 'react'
import { featuresWith } from '@/ui/editor/features'
import { StateNote, TroubleNote } from '@/ui/editor/kit'
import { useEditor, useStoreSelector } from '@/ui/editor/state'
import { useSession } from '../session/context'

/** Tells whether the work is safe: without a word while it is. */
function OwnState() {
  const { subscribe } = useEditor()
  const { saver } = useSession()
  const { saving, savedAt, failure } = useStoreSelector(saver.status)
  // isDirty is a plain function, so it is read as a snapshot again whenever the editor notifies
  // its subscribers.
  const dirty = useSyncExternalStore(subscribe, saver.isDirty)
  // A failure counts only while there are unsaved changes; without them the quiet note returns.
  if (failure && dirty)
    return (
      <TroubleNote
        isError
        icon="alertTriangle"
        label="Nicht gespeichert"
        text={failure}
        busy={saving}
        onRetry={() => void saver.save(true)}
      />
    )
  // A running save wins over unsaved changes, so the pencil does not show during it.
  const [icon, title] = saving
    ? ['sync', 'Wird gespeichert…']
    : dirty
      ? ['edit', 'Änderungen noch nicht gespeichert']
      : ['check', savedAt ? `Gespeichert um ${new Date(savedAt).toLocaleTimeString('de-DE')}` : 'Gespeichert']
  return <StateNote icon={icon} title={title} />
}

export const SaveState = () => (
  <>
    <OwnState />
    {featuresWith('SaveNote').map(({ id, SaveNote }) => (
      <SaveNote key={id} />
    ))}
  </>
)
