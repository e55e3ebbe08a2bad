import { inWords } from '@/common/reasons'
import type { AutoBrief } from '@/making/auto'
import { globalToast } from '@/ui/shell/toast'
import { FOLDER_REQUEST_PATTERN, type FolderOutcome, organizeProjectFolders } from './organise'

const TOLD_MS = 8000

/** Only such requests are worth asking the model about folders. */
export const mayMeanFolders = (text: string): boolean => FOLDER_REQUEST_PATTERN.test(text)

function tell({ created, moved, useFolder, errors }: FolderOutcome) {
  const names = created.map(({ name }) => name).join(', ')
  const done = [
    created.length > 0 && `${created.length} Projektordner erstellt: ${names}`,
    moved.length > 0 && `Verschoben: ${moved.join('; ')}`,
    useFolder && `Das nächste Video kommt in „${useFolder.name}“`,
  ].filter(Boolean)
  if (done.length > 0) globalToast.success(done.join(' · '), TOLD_MS)
  if (errors.length > 0) globalToast.error(`Projektordner: ${errors.join('; ')}`)
}

interface Wish {
  text: string
  /** Of a film that had to wait, as the form was by then. */
  order?: AutoBrief
}

/**
 * Does a request's part about folders of projects and answers the rest; a folder for "the next film" is that of one
 * film.
 */
export async function takeFolderWork({ text, order }: Wish): Promise<Wish> {
  try {
    const outcome = await organizeProjectFolders(text, () =>
      globalToast.info('Projektordner werden angelegt …', 3000),
    )
    if (!outcome) return { text, order }
    tell(outcome)
    const { rest } = outcome
    if (!outcome.useFolder) return { text: rest, order }
    const { id, name, path, kind = 'series' } = outcome.useFolder
    const projectFolder = { id, name, path, kind }
    if (order) return { text: rest, order: { ...order, projectFolder } }
    const { chooseForNextFilm } = await import('@/making/auto')
    chooseForNextFilm({ projectFolder })
    return { text: rest }
  } catch (error) {
    globalToast.error(`Projektordner: ${inWords(error)}`)
    return { text, order }
  }
}
