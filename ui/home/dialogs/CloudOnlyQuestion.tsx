/*
 * Asks before projects are deleted that only the cloud has, with a text for one project or for
 * several. It deletes nothing itself: the answer goes to onConfirm or onCancel, and closing the
 * dialog counts as cancelling.
 */
import { counted } from '@/common/basics'
import type { HomeProjectEntry } from '@/ui/projects'
import { DialogActions, Modal } from '@/ui/shell/kit'

interface CloudOnlyQuestionProps {
  /** What the trash can't take. */
  projects: readonly HomeProjectEntry[]
  onCancel: () => void
  onConfirm: () => void
}

/** A project that no disk has would be gone with its copy in the cloud. */
export function CloudOnlyQuestion({ projects, onCancel, onConfirm }: CloudOnlyQuestionProps) {
  // Needs at least one project, since the text for a single one quotes the name of the first. With
  // three, others holds two and the text gives the number instead.
  const [first, ...others] = projects
  const text =
    others.length === 0
      ? `„${first?.name}“ gibt es nur in der Cloud. Es kommt nicht in den Papierkorb und lässt sich später nicht wiederherstellen.`
      : `${counted(projects.length, 'Projekt', 'Projekte')} gibt es nur in der Cloud. Sie kommen nicht in den Papierkorb und lassen sich später nicht wiederherstellen.`
  return (
    <Modal
      title="Endgültig löschen?"
      variant="plain"
      bodyClassName="mt-2 mb-5"
      onClose={onCancel}
      footer={
        <DialogActions
          cancelLabel="Abbrechen"
          confirmLabel="Endgültig löschen"
          onCancel={onCancel}
          onConfirm={onConfirm}
        />
      }
    >
      <p className="text-[13px] text-muted">{text}</p>
    </Modal>
  )
}
