/*
 * Decides how much has to be found out about the videos before a cut is requested, and hands on
 * the findings together with the uploads. analyseVideos goes through its cases in a fixed order: a
 * replayed plan and a style without targets return at once, then comes the director, then a
 * follow-up without one, and last a plain first run. A follow-up whose analysis fails can go on
 * with older results, while a first run ends with a StepFailure that names the step. A stop by the
 * user passes through each of these paths unchanged, so that it is not taken for a failure.
 */
import { isRecord, messageOf } from '@/common/basics'
import { loadPresets, type SavedStyle } from '@/making/chat/saved'
import type { ReadRequest } from '@/making/pro/gateway'
import type { ProRunTurn } from '@/making/runs'
import { type AnalysisStepResult, analysisStep, reuseNotice } from '../analysis'
import { analysesForWave } from '../director'
import { isStop, type RunChat } from '../progress'
import { transcodeUploads, type Uploads } from '../sources/copies'
import { type Direction, direct, directorSource, type Noted } from './directed'
import type { RunFacts } from './facts'
import { StepFailure } from './failure'

export interface Known extends Partial<AnalysisStepResult> {
  uploads: Uploads
  direction: Direction | null
  /** A follow-up has something new to send. */
  isFresh: boolean
}

const NO_UPLOADS: Uploads = { uploadRef: null, uploadTargets: [] }
export const NOTHING_KNOWN: Known = { uploads: NO_UPLOADS, direction: null, isFresh: false }

/** A saved style has no video to look at. */
function knownOfStyle({ pack }: SavedStyle): Known {
  // This is false when the pack has no usable box; spreading false below adds nothing, so analyses
  // then stays unset.
  const pictureBox = isRecord(pack.picture_box) && pack.picture_box
  const analyses = { reference: null, targets: [], target: null }
  return { ...NOTHING_KNOWN, ...(pictureBox && { analyses: { ...analyses, pictureBox } }) }
}

export const makeUploads = (
  { reference, targets }: RunFacts,
  { uploadNames }: ProRunTurn,
  chat: RunChat,
  isAside = false,
): Promise<Uploads> =>
  chat.clock
    .time('Transcode', () => transcodeUploads({ reference, targets, uploadNames }, { chat, isAside }))
    .catch((error) => {
      // Wrapped in a StepFailure, a stop would be reported as a failed transcode.
      if (isStop(error, chat.signal)) throw error
      console.error('[ProPipeline] transcode failed:', error)
      throw new StepFailure('transcode', error)
    })

/** Finds out about the videos what the request needs, and makes them ready to travel. */
export async function analyseVideos(
  turn: ProRunTurn,
  facts: RunFacts,
  request: ReadRequest,
  chat: RunChat,
  noted: Noted,
): Promise<Known> {
  const { isFollowUp, isParentGone, hasDirector, hasTargets, there, kept, replay, style } = facts
  const { text: prompt, engine, fullAnalysis, isOwnReference } = turn
  if (replay) {
    const name = turn.saved?.reference?.name || 'Schnittplan'
    chat.notice(
      `Gespeicherter Schnittplan „${name}“ wird direkt auf seine Videos angewendet — keine Analyse, kein neuer Plan.`,
    )
    return NOTHING_KNOWN
  }
  if (style && !hasTargets) return knownOfStyle(style)
  if (isParentGone)
    chat.notice(
      'Der letzte Lauf ist auf dem Gateway nicht mehr da (nach 4 Stunden gelöscht) — die Videos werden neu gesendet; was an ihnen schon gemessen wurde, wird wiederverwendet.',
    )
  // The uploads run beside the analysis here. A follow-up without a director whose parent is still
  // there sends no videos, so nothing is prepared for it.
  const uploading = hasDirector || isParentGone ? makeUploads(facts, turn, chat, true) : null
  // It is heard below, also when the analysis fails first.
  uploading?.catch(() => {})
  // Waits for the uploads and rejects when they failed. What is passed in comes last and so
  // overrides the defaults.
  const finished = (more: Partial<Known>): Promise<Known> =>
    Promise.resolve(uploading ?? NO_UPLOADS).then((uploads) => ({
      uploads,
      direction: null,
      isFresh: false,
      ...more,
    }))

  // Just for follow-ups, which have an earlier analysis to fall back on. The uploads are still
  // awaited, so their failure ends the run even here.
  function goOnWithout(error: unknown) {
    if (isStop(error, chat.signal)) throw error
    console.warn('[ProPipeline] follow-up analysis failed — using the finished one:', messageOf(error))
    const from = isParentGone
      ? 'das Gateway nimmt, was es zu diesen Videos gespeichert hat'
      : 'die fertige Analyse des letzten Laufs wird verwendet'
    chat.notice(`Die Analyse für den neuen Prompt ging nicht — ${from}.`)
    return finished({})
  }

  if (hasDirector)
    try {
      const direction = await chat.clock.time('Analyse', () => direct(turn, facts, request, chat, noted))
      const { results, move } = direction.directed
      // The await keeps a rejection inside this try. A failed upload arrives as a StepFailure,
      // which the catch does not mistake for an analysis that can be done without.
      return await finished({
        direction,
        analyses: await analysesForWave(results, move.use),
        analysisSource: await directorSource(),
        isFresh: isFollowUp,
      })
    } catch (error) {
      if (isFollowUp && !(error instanceof StepFailure)) return goOnWithout(error)
      throw analysisFailure(error, engine, chat)
    }

  if (isFollowUp) {
    if (!there) {
      // With the parent gone the videos do travel again, so a notice that promises no upload would
      // be wrong.
      if (!isParentGone)
        chat.notice('Fertige Analyse wird wiederverwendet — keine neue VDM-Analyse, kein Upload.')
      return finished({})
    }
    try {
      // Later entries win: the videos in "there" replace those of the turn. The picture box is
      // measured again when the parent is gone or no reference was kept.
      const found = await chat.clock.time('Analyse', () =>
        analysisStep({
          ...turn,
          ...there,
          chat,
          prompt,
          keptReference: kept?.reference,
          keptTargets: kept?.targets,
          measureBox: isParentGone || !kept?.reference,
        }),
      )
      chat.notice(reuseNotice(found.analyses))
      return await finished({ ...found, isFresh: true })
    } catch (error) {
      // An older analysis cannot make up for a step that has already been given up, such as the
      // upload.
      if (error instanceof StepFailure) throw error
      return goOnWithout(error)
    }
  }

  // Here the uploads are awaited first, so a failed transcode ends the run before any analysis
  // starts.
  const uploads = await makeUploads(facts, turn, chat)
  try {
    const preset = turn.saved && (await loadPresets(turn.saved))
    const { reference, targets } = facts
    const found = await chat.clock.time('Analyse', () =>
      analysisStep({ chat, reference, targets, isOwnReference, engine, prompt, fullAnalysis, preset }),
    )
    return { ...found, uploads, direction: null, isFresh: false }
  } catch (error) {
    throw analysisFailure(error, engine, chat)
  }
}

function analysisFailure(error: unknown, engine: string, chat: RunChat): unknown {
  // An error that already names its step keeps it. Others are named after the engine: "vdm2" gives
  // the step "vdm2_analysis".
  if (error instanceof StepFailure || isStop(error, chat.signal)) return error
  console.error(`[ProPipeline] ${engine.toUpperCase()} analysis failed:`, error)
  return new StepFailure(`${engine.toLowerCase()}_analysis`, error)
}
