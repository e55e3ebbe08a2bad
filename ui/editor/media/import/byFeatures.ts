import { generateId } from '@/common/basics'
import { compositionOf, inStep } from '@/common/editing'
import type { FileOnDisk } from '@/making/world/media'
import { currentProject, followProject } from '@/making/world/projects'
import { featuresWith } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

/** A file from a chooser or a drop, or one that the host's menu named by its path alone. */
export interface ImportSource extends FileOnDisk {
  file?: File
  /** Goes as soon as the project has its copy. */
  isPassing?: boolean
}

async function contentOf({ file, path }: ImportSource): Promise<Blob> {
  if (file) return file
  const answer = await globalThis.desktopApi!.fs.readFile(path)
  if (!answer.success) throw new Error(answer.error)
  return new Blob([answer.data as Uint8Array<ArrayBuffer>])
}

/** Hands files to the features that know them; answers those that are left. */
export async function importByFeatures(
  sources: readonly ImportSource[],
  editor: EditorContextValue,
): Promise<ImportSource[]> {
  const left: ImportSource[] = []
  const start = editor.playhead.getEditTime()
  const open = currentProject.get()
  const compositionId = open?.state().activeCompositionId
  // Large files take their time, and another composition or project is looked at meanwhile.
  const followed = open && (await followProject(open.path))
  const film = followed && compositionOf(followed, compositionId)
  // However many files, one step.
  const step = { by: 'user', partOf: generateId('files') } as const
  const here = film ? inStep({ ...editor, getState: film.state, apply: film.apply }, step) : editor
  for (const source of sources) {
    const extension = source.name.toLowerCase().split('.').pop()!
    const feature = featuresWith('importFile').find(({ importFile }) =>
      importFile.extensions.includes(extension),
    )
    if (!feature) {
      left.push(source)
      continue
    }
    const shown = globalToast.info(`${source.name} wird gelesen…`, 0)
    try {
      await feature.importFile.run({ name: source.name, content: await contentOf(source), start }, here)
      await followed?.commit()
    } catch (error) {
      console.error('[MediaInputPanel] Import failed:', source.name, error)
      globalToast.error(`${source.name} wurde nicht importiert: ${(error as Error).message}`)
    } finally {
      shown?.close()
    }
  }
  followed?.end()
  return left
}
