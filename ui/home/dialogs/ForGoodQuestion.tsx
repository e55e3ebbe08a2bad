import { counted } from '@/common/basics'
import type { HomeProjectEntry } from '@/ui/projects'
import { Modal } from '@/ui/shell/kit'

/** Those to delete of which no disk has a folder: they would be gone with the copy in the cloud or at the backend. */
export const beyondTrash = (entries: readonly HomeProjectEntry[], ids: readonly string[]) =>
  entries.filter(({ id, cloudOnly, ai }) => ids.includes(id) && (cloudOnly || ai?.status === 'ready'))

const whyOf = ({ name, cloudOnly }: HomeProjectEntry) =>
  cloudOnly ? `„${name}“ gibt es nur in der Cloud.` : `„${name}“ ist noch nicht importiert.`

interface ForGoodQuestionProps {
  /** What the trash can't take. */
  projects: readonly HomeProjectEntry[]
  onCancel: () => void
  onConfirm: () => void
}

export function ForGoodQuestion({ projects, onCancel, onConfirm }: ForGoodQuestionProps) {
  const [first, ...others] = projects
  const text =
    first && others.length === 0
      ? `${whyOf(first)} Es kommt nicht in den Papierkorb und lässt sich später nicht wiederherstellen.`
      : `${counted(projects.length, 'Projekt', 'Projekte')} liegen nur in der Cloud oder sind noch nicht importiert. Sie kommen nicht in den Papierkorb und lassen sich später nicht wiederherstellen.`
  return (
    <Modal
      title="Endgültig löschen?"
      variant="plain"
      bodyClassName="mt-2 mb-5"
      onClose={onCancel}
      confirmLabel="Endgültig löschen"
      onConfirm={onConfirm}
    >
      <p className="text-[13px] text-muted">{text}</p>
    </Modal>
  )
}
