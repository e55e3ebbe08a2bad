import { within } from '@/common/async'
import { messageOf } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { filmOfRun } from '@/making/pro/plan/fresh'
import type { RunProject } from '@/making/pro/plan/project'
import { type RenderedVideo, renderProject } from '@/making/pro/render'
import { checkFinishedEdit, type ResultCheckOutcome } from './check'

const CORRECTION_ROUNDS = 2
/** The film is there: nobody waits longer for somebody to look at it. */
const LOOKED_AT_WITHIN_MS = 5 * 60_000
const NOT_LOOKED_AT =
  'Dieses Video hat niemand geprüft: Die Bildprüfung hat nicht geantwortet. Sieh es dir selbst einmal ganz an.'

export interface FilmWork {
  project: RunProject
  onStatus?: (text: string) => void
  onRenderTarget?: (path: string) => void
  signal?: AbortSignal
  /** The plan's run at the gateway, which knows what the film is to look like. */
  requestId?: string | null
}

interface Film {
  video: RenderedVideo | null
  videoError: string | null
}

async function lookedAt(videoPath: string, work: FilmWork): Promise<ResultCheckOutcome | null> {
  const { project, onStatus, signal, requestId } = work
  signal?.throwIfAborted()
  onStatus?.('Fertiges Bild wird geprüft…')
  try {
    return await checkFinishedEdit({
      state: filmOfRun(await project.state(), project.runId),
      videoPath,
      requestId: requestId!,
      signal: within(LOOKED_AT_WITHIN_MS, signal),
    })
  } catch (error) {
    signal?.throwIfAborted()
    console.warn('[runPlanIntoProject] result check:', messageOf(error))
    return null
  }
}

function verdict({ ok, faults, notes, kinds }: ResultCheckOutcome): string {
  const seen = [
    kinds?.has('picture') && 'in jedem Bild der Hauptspur ist jemand zu sehen',
    kinds?.has('caption') && 'die Untertitel messen wie die der Referenz',
  ].filter(Boolean)
  if (ok) return `Bildprüfung: ${seen.join(', ') || 'nichts Auffälliges'}.`
  return `Bildprüfung: ${faults} Abweichung(en) bleiben. ${notes.join(' ')}`.trim()
}

/** Makes the film, has it looked at, and makes it again where something can be put right. */
export async function checkedFilm(work: FilmWork, report: string[]): Promise<Film> {
  const { project, onStatus, onRenderTarget, signal, requestId } = work
  const { projectPath, projectName } = project
  const film: Film = { video: null, videoError: null }
  const make = async () => {
    signal?.throwIfAborted()
    const name = projectName ?? undefined
    const before = film.video
    film.video = await renderProject(projectPath, { name, onStatus, onRenderTarget, signal })
    if (before)
      await desktop()
        .exportAPI.removeRender(projectPath, before.outputPath)
        .catch(() => {})
  }
  try {
    await make()
    for (let round = 1; requestId && film.video; round++) {
      const outcome = await lookedAt(film.video.outputPath, work)
      if (!outcome) {
        const notices = [film.video.engineNotice, NOT_LOOKED_AT].filter(Boolean)
        film.video = { ...film.video, engineNotice: notices.join(' ') }
      }
      if (!outcome?.checked) break
      const { ok, actions, actionsFor, faults } = outcome
      if (ok || actions.length === 0 || round > CORRECTION_ROUNDS) {
        report.push(verdict(outcome))
        break
      }
      await project.change((state) => actionsFor(filmOfRun(state, project.runId)))
      report.push(
        `Bildprüfung, Runde ${round}: ${faults} Abweichung(en) korrigiert, das Video wird neu erzeugt.`,
      )
      await make()
    }
  } catch (error) {
    // Stopped while somebody looked at it, the film is there all the same.
    if (signal?.aborted && film.video) return film
    signal?.throwIfAborted()
    film.videoError = inWords(error)
    console.error('[runPlanIntoProject] render failed, project is still on disk:', film.videoError)
  }
  return film
}
