/*
 * Sends the timeline to the edit list service to have it validated, exported, tried out or changed
 * by a written plan. Every request gets its body from bodyOf, which strips the bulky clip data and
 * adds the compositions and the fields of that one call. Most calls go through postEditList;
 * lowerPlan uses sendEditList directly, because it has to tell a timeout, an unreachable service
 * and a refusal apart. summarize turns the result of a validation into a line for the user.
 */
import { counted, filterValues, messageOf } from '@/common/basics'
import type { DryRun, DryRunStep, Validation } from '@/common/editing'
import type { PlanLowering } from '@/common/plan'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { LONG_MS, postEditList, refusalText, SHORT_MS, sendEditList } from './request'

/** Large pictures of sound and film that some clips carry; nobody needs them to judge a timeline. */
const HEAVY = ['waveform', 'waveformData', 'filmstrip', 'thumbnails', '_cache']

const isHeavy = (clip: TimelineClip) => HEAVY.some((key) => key in clip)

/**
 * A clip without heavy keys is passed on as it is; the others are sent as filtered copies, so the
 * editor keeps its pictures.
 */
const lightClip = (clip: TimelineClip) =>
  isHeavy(clip) ? (filterValues(clip, (_, key) => !HEAVY.includes(key)) as unknown as TimelineClip) : clip

const lightTrack = (track: TimelineTrack) =>
  track.clips?.some(isHeavy) ? { ...track, clips: track.clips.map(lightClip) } : track

const editListPayload = (state: EditorState) => ({
  version: '1.0.0',
  saved_at: new Date().toISOString(),
  duration: state.projectDuration || 0,
  tracks: state.tracks.map(lightTrack),
  trackControls: state.trackControls ?? {},
  markers: state.markers ?? [],
  media: state.media ?? [],
  canvasSettings: state.canvasSettings,
  rippleMode: Boolean(state.rippleMode),
})

const DEFAULT_TITLE = 'Zerquill Works'

const bodyOf = (state: EditorState, fields: object) => ({
  timeline: editListPayload(state),
  ...fields,
  compositions: state.compositions,
})

export const validateTimeline = (state: EditorState, fps = 30) =>
  postEditList<Validation>('/v1/edl/validate', bodyOf(state, { fps }), LONG_MS)

/**
 * An empty project name also falls back to the default title, while a title given by the caller is
 * taken even when empty, since defaults replace only undefined.
 */
export const exportEDL = (
  state: EditorState,
  {
    fps = 30,
    title = state.projectName || DEFAULT_TITLE,
    dropFrame = null,
  }: { fps?: number; title?: string; dropFrame?: boolean | null } = {},
) => postEditList<unknown>('/v1/edl/export-edl', bodyOf(state, { fps, title, dropFrame }), SHORT_MS)

export const exportOTIO = (
  state: EditorState,
  {
    fps = 30,
    title = state.projectName || DEFAULT_TITLE,
    includeGenerated = true,
  }: { fps?: number; title?: string; includeGenerated?: boolean } = {},
) => postEditList<unknown>('/v1/edl/otio', bodyOf(state, { fps, title, includeGenerated }), SHORT_MS)

export type CheckView = Partial<Pick<EditorState, 'editMode' | 'soloEditClipId'>>

/** Tries changes on a copy of the timeline. */
export function simulateOps(
  state: EditorState,
  ops: readonly DryRunStep[],
  ui: CheckView = {},
  timeoutMs = LONG_MS,
  onError?: (reason: string) => void,
): Promise<DryRun | null> {
  // The caller's view goes before the state's. A null in ui counts as not given, so a solo clip in
  // the state still applies.
  const view = {
    editMode: ui.editMode ?? state.editMode ?? 'overwrite',
    soloEditClipId: ui.soloEditClipId ?? state.soloEditClipId ?? null,
  }
  // A failure does not reject: the promise gives null, and onError hears the reason, such as "not
  // signed in".
  return postEditList<DryRun>('/v1/edl/simulate', bodyOf(state, { ops, ui: view }), timeoutMs, onError)
}

/** Turns a written editing plan into changes; its failures are for the user to read. */
export async function lowerPlan(
  state: EditorState,
  planText: string,
  timeoutMs = SHORT_MS,
): Promise<PlanLowering> {
  // The signal is kept in a variable because the catch below asks it whether time ran out; the
  // error alone would not tell that from a service that cannot be reached.
  const signal = AbortSignal.timeout(timeoutMs)
  const body = bodyOf(state, { planText })
  const response = await sendEditList('/v1/edl/lower-plan', body, signal).catch((error) => {
    throw new Error(
      signal.aborted
        ? `Die Übersetzung des Schnittplans hat nach ${Math.round(timeoutMs / 1000)}s nicht geantwortet und wurde abgebrochen.`
        : `Die lokale API (Port 8002) ist nicht erreichbar, deshalb konnte der Schnittplan nicht übersetzt werden. Läuft sie? — ${messageOf(error)}`,
    )
  })
  // An HTTP error is still an answer and does not reach the catch above, so the refusal is read
  // from the response here.
  if (!response.ok)
    throw new Error(
      `Der Schnittplan wurde abgelehnt (HTTP ${response.status}). ${await refusalText(response)}`,
    )
  return response.json()
}

/** One line about a validated timeline, or null when all is well. */
export function summarize({ errorCount, warningCount, findings }: Validation): string | null {
  if (errorCount === 0 && warningCount === 0) return null
  const counts = [
    errorCount > 0 && `${errorCount} Fehler`,
    warningCount > 0 && counted(warningCount, 'Warnung', 'Warnungen'),
  ]
  // Any error goes before any warning, wherever it stands in the list. With 2 errors and 3
  // warnings the line reads "Timeline: 2 Fehler, 3 Warnungen — " and then the first error's
  // message; without a finding it ends after the counts.
  const worst =
    findings.find(({ severity }) => severity === 'error') ??
    findings.find(({ severity }) => severity === 'warning')
  return `Timeline: ${counts.filter(Boolean).join(', ')}${worst ? ` — ${worst.message}` : ''}`
}
