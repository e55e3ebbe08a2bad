import { generateId } from '@/common/basics'
import { compositionOf, type EditorAction } from '@/common/editing'
import { currentProject, followProject } from '@/making/world/projects'
import { askFormat, importMediaFiles, meantUntilBusy } from '@/ui/editor/media'
import type { Stage } from '../stage'
import { appendMediaActions } from './placeMedia'

/**
 * Imports files of the desktop and lays media one after another at the end of their track. Templates and animations
 * become clips by themselves.
 */
export async function dropFiles(stage: Stage, files: readonly File[]): Promise<void> {
  const { editor } = stage
  const open = currentProject.get()!
  const { activeCompositionId } = open.state()
  const isMeant = meantUntilBusy(editor)
  const partOf = generateId('drop')
  // Large files take their time, and another composition or project is looked at meanwhile.
  const followed = await followProject(open.path, { label: 'Medien einfügen' })
  try {
    const film = compositionOf(followed, activeCompositionId)
    const items = await importMediaFiles(files, editor, { partOf })
    // One drop, one undo, with the import.
    const lay = () => {
      const before = film.state()
      const isTaken = isMeant() ? () => true : ({ type }: EditorAction) => type !== 'SELECT_CLIP'
      for (const item of items) film.apply(appendMediaActions(film.state(), item).filter(isTaken))
      if (!followed.isOnDisk) askFormat(before, items)
    }
    editor.inOneStep(lay, { apart: true, partOf })
    await followed.commit()
  } finally {
    followed.end()
  }
}
