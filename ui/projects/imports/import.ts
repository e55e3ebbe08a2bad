import { doEach } from '@/common/async'
import { counted } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'
import { deletedDuzProjectIds, unmarkDuzProjectDeleted } from '../tombstones'
import { backendProjects } from './store'

const ONLY_FILM = 'Das Projekt enthält nur das fertige Video.'

/** What somebody deletes meanwhile isn't loaded, or goes again once it is here. */
async function materialize(duzProjectId: string) {
  const { projectAPI } = desktop()
  const isWanted = () => !deletedDuzProjectIds().includes(duzProjectId)
  const made = isWanted() && orThrow(await projectAPI.materializeDuz({ duzProjectId }), 'Unbekannter Fehler')
  if (made && isWanted()) return made
  if (made) await projectAPI.delete(made.projectPath, { toTrash: true })
  throw new Error('Du hast es inzwischen gelöscht.')
}

/** Makes a project of the backend an ordinary one; null when that failed, which the user is told. */
export async function importDuzProject(duzProjectId: string) {
  // Also of one that was deleted before: now it is wanted.
  unmarkDuzProjectDeleted(duzProjectId)
  try {
    const answer = await materialize(duzProjectId)
    if (!answer.alreadyExisted) globalToast.success('KI-Projekt importiert')
    const [warning] = answer.warnings
    if (warning)
      globalToast.warning(answer.mode === 'output' ? `${warning.replace(/\.?$/, '.')} ${ONLY_FILM}` : warning)
    return answer
  } catch (error) {
    if (!deletedDuzProjectIds().includes(duzProjectId))
      globalToast.error(`Import fehlgeschlagen: ${inWords(error)}`)
    return null
  }
}

/** One after the other: they are large. */
export async function importAllDuzProjects(): Promise<void> {
  const due = backendProjects.get().projects.filter(({ status }) => status === 'ready')
  const { done, left } = await doEach(due, ({ id }) => materialize(String(id)), {
    report: (_, name) => globalToast.info(`„${name}“ wird importiert…`, 2000),
  })
  if (!left) globalToast.success(`${counted(done, 'KI-Projekt', 'KI-Projekte')} importiert`)
  else globalToast.warning(`${done} von ${due.length} KI-Projekten importiert. ${left}`)
}
