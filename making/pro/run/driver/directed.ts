import { desktop } from '@/host/bridge'
import { analysisSourceFieldFor, keptRecordsFor } from '@/making/analysis'
import { directorSeed } from '@/making/chat/saved'
import type { ReadRequest } from '@/making/pro/gateway'
import type { ProRunTurn } from '@/making/runs'
import { fullReferenceAnalysis, measureReferencePictureBox, runReferenceWork } from '../analysis'
import {
  checkpointKey,
  type ProCheckpoint,
  type ProResumePoint,
  readCheckpoint,
  resumeNotice,
  resumePointOf,
} from '../checkpoint'
import { type Directed, type DirectorMove, type DirectorState, runDirector } from '../director'
import type { RunChat } from '../progress'
import type { RunFacts } from './facts'
import { noteProgress } from './noteProgress'

type Videos = Pick<Parameters<typeof runDirector>[0], 'reference' | 'targets' | 'sourceUrls'>

/** The director's side of a run: what it knows, and where the run stands. */
export interface Direction {
  /** Of the request; null when nothing can be kept. */
  key: string | null
  videos: Videos
  directed: Directed
  /** Where an earlier run of the same request stopped. */
  resumed: ProResumePoint
}

/** The same videos have the same name, also when they are loaded anew. */
export function keyOf({ text, proRefFile, proTargetFiles, sourceUrls }: ProRunTurn, { style }: RunFacts) {
  const reference = style ? `style:${style.name}` : (sourceUrls?.reference ?? proRefFile?.path)
  const targets = proTargetFiles.map(({ path }, index) => sourceUrls?.targets[index] ?? path)
  return checkpointKey({ prompt: text, reference, targets })
}

const exists = async (path: string | undefined) =>
  Boolean(path) &&
  (await desktop()
    .fs.exists(path!)
    .then((answer) => answer.exists)
    .catch(() => false))

/** The project with the cut may lie in another folder by now. */
function inPresentPlace(
  record: ProCheckpoint | null,
  project: ProRunTurn['existingProject'],
): ProCheckpoint | null {
  if (!record?.built || !project?.projectId || record.built.projectId !== project.projectId) return record
  return { ...record, built: { ...record.built, projectPath: project.projectPath } }
}

/** What is kept of the request, when its analyses are still there too. */
async function earlier(
  key: string | null,
  { reference, targets }: Videos,
  facts: RunFacts,
  project: ProRunTurn['existingProject'],
) {
  const record = facts.isFollowUp ? null : inPresentPlace(await readCheckpoint(key), project)
  const point = resumePointOf(record, await exists(record?.built?.projectPath))
  if (!record || point.from === 'start') return null
  const known = await keptRecordsFor(reference ?? targets[0]!, targets)
  const { analysed } = record
  const isThere = (was: boolean | undefined, now: object | null | undefined) => was === false || Boolean(now)
  const isWhole =
    known.targets.every((target, index) => isThere(analysed?.targets[index], target)) &&
    (facts.style !== null || isThere(analysed?.reference, known.reference))
  return isWhole ? { record, point, known } : null
}

const restored = (
  { directorState, move, pictureBox }: ProCheckpoint,
  known: Awaited<ReturnType<typeof keptRecordsFor>>,
  facts: RunFacts,
): Directed => ({
  state: directorState as DirectorState,
  move: (move ?? { move: 'plan' }) as DirectorMove,
  results: { reference: facts.style ? null : known.reference, targets: known.targets, pictureBox },
  edge: null,
})

/** Has the director look at the videos, or goes on where an earlier run of the same request stopped. */
export async function direct(
  turn: ProRunTurn,
  facts: RunFacts,
  request: ReadRequest,
  chat: RunChat,
): Promise<Direction> {
  const { style, there, urls } = facts
  const videos: Videos = {
    reference: style ? null : (there?.reference ?? facts.reference),
    targets: there?.targets ?? facts.targets,
    sourceUrls: urls,
  }
  const key = keyOf(turn, facts)
  const planned = (directed: Directed) =>
    noteProgress(
      { key, directed },
      { phase: 'planned', waveNo: directed.state.waves?.length || 1, built: null },
    )

  const found = await earlier(key, videos, facts, turn.existingProject)
  if (found) {
    const { record, point, known } = found
    chat.notice(resumeNotice(point))
    const before = restored(record, known, facts)
    if (point.from !== 'plan' || !point.replan) return { key, videos, directed: before, resumed: point }
    const state: DirectorState = {
      ...before.state,
      waves: [],
      decisions: { ...before.state.decisions, ready_to_plan: true },
    }
    const directed = await chat.clock.time('Regisseur', () =>
      runDirector({ ...videos, chat, prompt: turn.text, state, results: before.results }),
    )
    const whole = { ...directed, results: { ...directed.results, pictureBox: record.pictureBox } }
    await planned(whole)
    return { key, videos, directed: whole, resumed: point }
  }

  const { reference } = videos
  const keptReference = facts.kept?.reference
  const directed = await runReferenceWork({
    chat,
    director: (referenceFull) =>
      runDirector({
        ...videos,
        chat,
        prompt: turn.text,
        request,
        referenceFull,
        seed: style && directorSeed(style),
      }),
    full: reference && (async () => keptReference ?? fullReferenceAnalysis(reference, chat)),
    pictureBox: reference && (() => measureReferencePictureBox(reference, { chat, isAside: true })),
  })
  const packed = style?.pack.picture_box as object | undefined
  const whole = packed ? { ...directed, results: { ...directed.results, pictureBox: packed } } : directed
  await planned(whole)
  return { key, videos, directed: whole, resumed: { from: 'start' } }
}

export const directorSource = () => analysisSourceFieldFor('vdm2', { explicit: true })
