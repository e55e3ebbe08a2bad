import { doEach } from '@/common/async'
import { counted } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'
import { deletedDuzProjectIds } from '../tombstones'
import { backendProjects, note } from './store'

const ONLY_FILM = 'Das Projekt enthält nur das fertige Video.'

async function materialize(duzProjectId: string) {
  note('imports', duzProjectId, { phase: 'resolving' })
  try {
    return orThrow(await desktop().projectAPI.materializeDuz({ duzProjectId }), 'Unbekannter Fehler')
  } finally {
    note('imports', duzProjectId, null)
  }
}

/** Makes a project of the backend an ordinary one; null when that failed, which the user is told. */
export async function importDuzProject(duzProjectId: string) {
  try {
    const answer = await materialize(duzProjectId)
    if (!answer.alreadyExisted) globalToast.success('KI-Projekt importiert')
    const [warning] = answer.warnings
    if (warning)
      globalToast.warning(answer.mode === 'output' ? `${warning.replace(/\.?$/, '.')} ${ONLY_FILM}` : warning)
    return answer
  } catch (error) {
    globalToast.error(`Import fehlgeschlagen: ${inWords(error)}`)
    return null
  }
}

/** One after the other: they are large. */
export async function importAllDuzProjects(): Promise<void> {
  const due = backendProjects.get().projects.filter(({ status }) => status === 'ready')
  const { done, left } = await doEach(due, ({ id, name }) => {
    if (deletedDuzProjectIds().includes(String(id))) throw new Error('Du hast es inzwischen gelöscht.')
    globalToast.info(`„${name || 'KI-Projekt'}“ wird importiert…`, 2000)
    return materialize(String(id))
  })
  if (!left) globalToast.success(`${counted(done, 'KI-Projekt', 'KI-Projekte')} importiert`)
  else globalToast.warning(`${done} von ${due.length} KI-Projekten importiert. ${left}`)
}
