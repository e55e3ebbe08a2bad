/*
 * Shows how the cloud copy of the open project stands. The cases are tested in order: no copy
 * shows nothing, a newer one asks for a decision, a reason brings a note with a retry, and the
 * rest gets a small icon.
 */
import { shallowEqual } from '@/common/store'
import { StateNote, TroubleNote } from '@/ui/editor/kit'
import { useEditor, useEditorView, useStoreSelector } from '@/ui/editor/state'
import { cloudCopies, cloudCopyOf } from '@/ui/projects'
import { NewerThere } from './NewerThere'

export function CloudState() {
  const { saveProject } = useEditor()
  const projectId = useEditorView((view) => view.projectId)
  const copy = useStoreSelector(cloudCopies, () => (projectId ? cloudCopyOf(projectId) : null), shallowEqual)
  if (!copy) return null
  if (copy.kind === 'newer') return <NewerThere projectId={projectId!} at={copy.at} />
  // A transfer that still carries a reason keeps the note and marks it busy; without one it falls
  // through to the upload icon.
  if (copy.kind !== 'current' && copy.reason)
    return (
      <TroubleNote
        icon="cloud_off"
        label="Nicht in der Cloud"
        text={`Der letzte Stand liegt auf diesem Computer, in der Cloud fehlt er noch. ${copy.reason}`}
        busy={copy.kind === 'sending'}
        onRetry={() => void saveProject(false)}
      />
    )
  const [icon, title] =
    copy.kind === 'current'
      ? ['cloud_done', `In der Cloud seit ${new Date(copy.at).toLocaleTimeString('de-DE')}`]
      : ['cloud_upload', 'Wird in die Cloud übertragen…']
  return <StateNote icon={icon} title={title} />
}
