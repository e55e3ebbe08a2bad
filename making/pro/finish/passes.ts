import { counted, messageOf } from '@/common/basics'
import { cutsOnShotsActions, noFlashActions } from '@/common/editing'
import { isAllBlack, lookAtFilm } from '@/common/plan'
import type { TimelineClip } from '@/common/project'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { excerptReport, makeExcerpts } from '@/making/excerpts'
import { stillFitting, withEdgesOfRun } from '@/making/pro/plan/fresh'
import { runProject } from '@/making/pro/plan/project'
import type { RenderedVideo } from '@/making/pro/render'
import type { ProjectWork } from '@/making/world/projects'
import { checkedFilm, type FilmWork } from './film'
import { dropUnused, makeSharpPieces, pieceActions, type SharpEntry, sharpReport } from './sharp'
import { writeThumbnail } from './thumbnail'

export interface Finishing extends FilmWork {
  /** Asks whether a film without any picture is wanted; without it, none is made. */
  mayBeBlack?: () => Promise<boolean>
  render?: boolean
  sharpReady?: readonly SharpEntry[]
}

export interface Finished {
  video: RenderedVideo | null
  videoError: string | null
  /** For the user. */
  report: string[]
}

const NOTHING_SEEN =
  'In diesem Film ist kein einziges Bild zu sehen, darum wurde er nicht erzeugt. Leg Bilder hinein und schreib „weiter“.'

const isOurs = ({ runId }: TimelineClip) => runId !== undefined

/** While a film was on its way, somebody may have deleted clips of it: no music goes on over black. */
async function endWithPictures({ project }: Finishing, report: string[]) {
  await project.change((state) => {
    const { actions, notes } = lookAtFilm(state, { isOfRun: isOurs })
    report.push(...notes.map((note) => `Film: ${note}`))
    return actions
  })
}

async function sharpPieces({ project, onStatus, signal, sharpReady }: Finishing, report: string[]) {
  onStatus?.('Scharfe Ausschnitte werden gesucht…')
  const { projectPath } = project
  const loaded: Pick<SharpEntry, 'piece'>[] = []
  try {
    const made = await makeSharpPieces(await project.state(), {
      projectPath,
      onStatus,
      signal,
      ready: sharpReady,
      onPiece: (piece) => loaded.push({ piece: Promise.resolve(piece) }),
    })
    if (made.pieces.length > 0)
      await project.change((state) => made.pieces.flatMap((piece) => pieceActions(state, piece)))
    report.push(...sharpReport(made))
  } finally {
    dropUnused(project, loaded)
  }
}

/** Footage that nobody had in a better quality: nobody has to read an hour of it for a minute. */
async function shortFiles({ project, onStatus, signal }: Finishing, report: string[]) {
  const state = await project.state()
  const tracks = state.tracks.map((track) => ({
    ...track,
    clips: track.clips.filter(withEdgesOfRun(project)),
  }))
  const before = { ...state, tracks }
  const { projectPath } = project
  const { actions, done, failed } = await makeExcerpts(before, { projectPath, onStatus, signal })
  await project.change((now) => stillFitting(actions, before, now))
  report.push(
    ...excerptReport(done),
    ...failed.map(({ name, error }) => `Kurze Arbeitsdatei für ${name} fehlgeschlagen: ${inWords(error)}`),
  )
}

/** Cuts within a take move onto the camera's own, so that no picture of the neighbour flashes up. */
async function cutsOnShots({ project }: Finishing, report: string[]) {
  const { shotStarts } = desktop().ffmpegEncodeAPI
  const before = await project.state()
  const { actions, moved } = await cutsOnShotsActions(before, {
    shotStarts,
    mayChange: withEdgesOfRun(project),
  })
  if (moved.length === 0) return
  await project.change((now) => stillFitting(actions, before, now))
  report.push(`Schnitte: ${moved.length} liegen jetzt auf dem Bildwechsel der Aufnahme`)
}

async function flashClips({ project }: Finishing, report: string[]) {
  let count = 0
  await project.change((state) => {
    const { actions, removed } = noFlashActions(state, { mayChange: withEdgesOfRun(project) })
    count = removed.length
    return actions
  })
  if (count > 0) report.push(`Blitzer: ${counted(count, 'Clip', 'Clips')} unter 0,2 s entfernt`)
}

const PASSES = [
  { name: 'end of the film', run: endWithPictures },
  {
    name: 'sharp pieces',
    run: sharpPieces,
    told: (reason: string) =>
      `Scharfe Ausschnitte: ${reason} — der Schnitt bleibt auf den bisherigen Dateien.`,
  },
  {
    name: 'excerpts',
    run: shortFiles,
    told: (reason: string) => `Kurze Arbeitsdateien: ${reason}`,
  },
  { name: 'cuts on shots', run: cutsOnShots },
  { name: 'flash clips', run: flashClips },
]

/** The last touches of a film, and the film itself. */
export async function finishingPasses(work: Finishing): Promise<Finished> {
  const { signal, render = true } = work
  const report: string[] = []
  for (const { name, run, told } of PASSES) {
    signal?.throwIfAborted()
    try {
      await run(work, report)
    } catch (error) {
      signal?.throwIfAborted()
      console.warn(`[runPlanIntoProject] ${name}:`, messageOf(error))
      if (told) report.push(inWords(told(messageOf(error))))
    }
  }
  if (render && isAllBlack(await work.project.state()) && !(await work.mayBeBlack?.()))
    return { video: null, videoError: NOTHING_SEEN, report }
  const film = render ? await checkedFilm(work, report) : { video: null, videoError: null }
  return { ...film, report }
}

interface Order extends Omit<Finishing, 'project'> {
  projectPath: string
  projectName?: string | null
  runId: string
  done: ProjectWork
  thumbnailRequest?: { file?: string; atS?: number } | null
}

/** Finishes and renders a film that was left for later, as it stands by now. */
export async function finishProject(
  order: Order,
): Promise<Finished & { unapplied: string[]; thumbnail: { path: string } | null }> {
  const { projectPath, projectName = null, runId, done, thumbnailRequest, ...work } = order
  const project = runProject({ projectPath, projectName, projectId: null }, runId, done)
  const finished = await finishingPasses({ project, ...work })
  const { video } = finished
  const unapplied: string[] = []
  const thumbnail =
    thumbnailRequest && video
      ? await writeThumbnail(video, thumbnailRequest, { ...finished, unapplied })
      : null
  return { ...finished, unapplied, thumbnail }
}
