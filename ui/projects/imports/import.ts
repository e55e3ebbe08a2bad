import { counted } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { globalToast } from '@/ui/shell/toast'
import { backendProjects, note } from './store'

const ONLY_FILM = 'Das Projekt enthält nur das fertige Video.'

/** Makes a project of the backend an ordinary one; null when that failed, which the user is told. */
export async function importDuzProject(duzProjectId: string, { silent = false } = {}) {
  note('imports', duzProjectId, { phase: 'resolving' })
  try {
    const answer = await globalThis.desktopApi!.projectAPI.materializeDuz({ duzProjectId })
    if (!answer.success) throw new Error(answer.error || 'Unbekannter Fehler')
    if (!silent && !answer.alreadyExisted) globalToast.success('KI-Projekt importiert')
    const [warning] = answer.warnings
    if (!silent && warning)
      globalToast.warning(answer.mode === 'output' ? `${warning.replace(/\.?$/, '.')} ${ONLY_FILM}` : warning)
    return answer
  } catch (error) {
    if (!silent) globalToast.error(`Import fehlgeschlagen: ${inWords(error)}`)
    return null
  } finally {
    note('imports', duzProjectId, null)
  }
}

/** One after the other: they are large. */
export async function importAllDuzProjects(): Promise<void> {
  const due = backendProjects.get().projects.filter(({ status }) => status === 'ready')
  let done = 0
  for (const [at, { id }] of due.entries()) {
    if (await importDuzProject(String(id), { silent: true })) done++
    globalToast.info(`KI-Projekte importiert: ${at + 1}/${due.length}`, 2000)
  }
  if (done === due.length) globalToast.success(`${counted(done, 'KI-Projekt', 'KI-Projekte')} importiert`)
  else globalToast.warning(`${done} von ${due.length} KI-Projekten importiert`)
}
