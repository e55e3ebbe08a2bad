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

export interface LeftToDo {
  text: string
  /** Where the request wants its film. */
  projectFolder?: AutoBrief['projectFolder']
}

/** Does the part of a request that is about folders of projects, and answers what is left of it. */
export async function takeFolderWork(text: string): Promise<LeftToDo> {
  try {
    const outcome = await organizeProjectFolders(text, () =>
      globalToast.info('Projektordner werden angelegt …', 3000),
    )
    if (!outcome) return { text }
    tell(outcome)
    if (!outcome.useFolder) return { text: outcome.rest }
    const { id, name, path, kind = 'series' } = outcome.useFolder
    const projectFolder = { id, name, path, kind }
    const { changeAutoBrief } = await import('@/making/auto')
    changeAutoBrief({ projectFolder })
    return { text: outcome.rest, projectFolder }
  } catch (error) {
    globalToast.error(`Projektordner: ${inWords(error)}`)
    return { text }
  }
}
