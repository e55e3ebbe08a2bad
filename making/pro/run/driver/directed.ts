/*
 * Gets the director's decision for a request, either by asking it or by taking up what a stopped
 * run has noted. direct first has earlier check the checkpoint against the project on disk and the
 * kept analyses. If these fit, it restores the old decision and asks the director again just where
 * the resume point wants a new plan; otherwise runReferenceWork does the whole work. Each new
 * decision is noted as "planned" before it is returned, so that the next try can find it.
 */
import { analysisSourceFieldFor, keptRecordsFor } from '@/making/analysis'
import { directorSeed } from '@/making/chat/saved'
import type { ReadRequest } from '@/making/pro/gateway'
import type { ProRunTurn } from '@/making/runs'
import { fullReferenceAnalysis, measureReferencePictureBox, runReferenceWork } from '../analysis'
import { checkpointKey } from '../checkpoint/key'
import type { RunNotes } from '../checkpoint/notes'
import { resumeNotice, resumePointOf } from '../checkpoint/resume'
import { isThere } from '../checkpoint/store'
import type { ProCheckpoint, ProResumePoint } from '../checkpoint/types'
import { type Directed, type DirectorMove, type DirectorState, runDirector } from '../director'
import type { RunChat } from '../progress'
import type { RunFacts } from './facts'
import { noteProgress } from './noteProgress'

/**
 * Taken from the parameters of runDirector, so these objects can be spread straight into its call.
 */
type Videos = Pick<Parameters<typeof runDirector>[0], 'reference' | 'targets' | 'sourceUrls'>

/** Where a run notes its steps, and what one that was stopped has left there. */
export interface Noted {
  notes: RunNotes
  record: ProCheckpoint | null
}

/** The director's side of a run: what it knows, and where the run stands. */
export interface Direction {
  notes: RunNotes
  videos: Videos
  directed: Directed
  /** Where an earlier run of the same request stopped. */
  resumed: ProResumePoint
}

/** The same videos have the same name, also when they are loaded anew. */
export function keyOf({ text, proRefFile, proTargetFiles, sourceUrls, parentRequestId, saved }: ProRunTurn) {
  // A saved reference counts just for a request that follows no other run.
  const mark = parentRequestId === null ? saved?.reference : null
  const isStyle = mark?.kind === 'editing_style'
  // The first that exists names the reference: a style, then the source address, then the path. A
  // style called "Ruhig" gives "style:Ruhig".
  const reference = isStyle ? `style:${mark.name}` : (sourceUrls?.reference ?? proRefFile?.path)
  // Addresses are matched by position, so they must stand in the same order as the target files.
  const targets = proTargetFiles.map(({ path }, index) => sourceUrls?.targets[index] ?? path)
  return checkpointKey({ prompt: text, reference, targets })
}

/** What is kept of the request, when its analyses are still there too. */
async function earlier(record: ProCheckpoint | null, { reference, targets }: Videos, facts: RunFacts) {
  const place = record?.built?.projectPath
  const point = resumePointOf(record, place ? await isThere(place) : false)
  if (!record || point.from === 'start') return null
  // Without a reference the first target is looked up in its place.
  const known = await keptRecordsFor(reference ?? targets[0]!, targets)
  const { analysed } = record
  // False in the record means that the video had no analysis then either, so none is missed now.
  // True or no entry demands one: undefined and null give false.
  const isKnown = (was: boolean | undefined, now: object | null | undefined) => was === false || Boolean(now)
  const isWhole =
    known.targets.every((target, index) => isKnown(analysed?.targets[index], target)) &&
    (facts.style !== null || isKnown(analysed?.reference, known.reference))
  // One missing analysis gives up the whole resume point, and the run starts anew.
  return isWhole ? { record, point, known } : null
}

/**
 * The picture box comes from the checkpoint, the analyses from what is kept of the videos. A
 * record without a move is taken as "plan".
 */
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
  { notes, record: kept }: Noted,
): Promise<Direction> {
  const { style, there, urls } = facts
  const videos: Videos = {
    reference: style ? null : (there?.reference ?? facts.reference),
    targets: there?.targets ?? facts.targets,
    sourceUrls: urls,
  }
  // A state without waves counts as wave 1. Plan and build are noted as null, because the new
  // decision has neither yet.
  const planned = (directed: Directed) =>
    noteProgress({ notes, directed }, 'planned', {
      waveNo: directed.state.waves?.length || 1,
      built: null,
      plan: null,
    })

  // A follow-up passes null and so never resumes here, even when there is a record.
  const found = await earlier(facts.isFollowUp ? null : kept, videos, facts)
  if (found) {
    const { record, point, known } = found
    notes.goOnFrom(record)
    chat.notice(resumeNotice(point))
    const before = restored(record, known, facts)
    // Everything but a new plan goes on with the restored decision, without another call to the
    // director.
    if (point.from !== 'plan' || !point.replan) return { notes, videos, directed: before, resumed: point }
    // The waves begin anew while the other decisions stay; ready_to_plan overrides what was noted
    // for it.
    const state: DirectorState = {
      ...before.state,
      waves: [],
      decisions: { ...before.state.decisions, ready_to_plan: true },
    }
    const directed = await chat.clock.time('Regisseur', () =>
      runDirector({ ...videos, chat, prompt: turn.text, state, results: before.results }),
    )
    // No reference work runs on this path, so the box measured earlier has to be carried over from
    // the record.
    const whole = { ...directed, results: { ...directed.results, pictureBox: record.pictureBox } }
    await planned(whole)
    return { notes, videos, directed: whole, resumed: point }
  }

  const { reference } = videos
  const keptReference = facts.kept?.reference
  if (reference && turn.isOwnReference && !keptReference)
    chat.notice(`Ohne Referenzvideo ist „${reference.name}“ auch die Vorlage für den Schnitt.`)
  // With a style there is no reference, so both the full analysis and the measuring drop out. A
  // kept reference is handed over instead of being analysed in full again.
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
  // The box of a saved style goes before whatever the results hold.
  const whole = packed ? { ...directed, results: { ...directed.results, pictureBox: packed } } : directed
  await planned(whole)
  return { notes, videos, directed: whole, resumed: { from: 'start' } }
}

export const directorSource = () => analysisSourceFieldFor('vdm2', { explicit: true })
