import type { VisionAnswer } from '../deps/types'

/** What looking took, for the log. */
export const lookClock = () => ({
  pictures: 0,
  picturesMs: 0,
  reused: 0,
  sheets: 0,
  sheetsMs: 0,
  overviews: 0,
  overviewsMs: 0,
  close: 0,
  closeMs: 0,
  closeReused: 0,
  waitMs: 0,
  loadMs: 0,
  promptMs: 0,
  answerMs: 0,
  answerTokens: 0,
  /** Questions in a row that nobody answered. */
  unanswered: 0,
})
export type LookClock = ReturnType<typeof lookClock>

/** After so many the model counts as missing: the search goes on without it. */
const MOST_UNANSWERED = 3
export const isBlind = ({ unanswered }: LookClock): boolean => unanswered >= MOST_UNANSWERED

/** Notes a question with its answer, and passes a failure on. */
export async function timed(
  clock: LookClock,
  kind: 'overviews' | 'close',
  question: Promise<VisionAnswer>,
): Promise<VisionAnswer> {
  const started = Date.now()
  clock[kind]++
  clock.unanswered++
  const answer = await question
  clock.unanswered = 0
  clock[`${kind}Ms`] += Date.now() - started
  const { loadMs = 0, promptMs = 0, answerMs = 0, answerTokens = 0 } = answer.took ?? {}
  clock.loadMs += loadMs
  clock.promptMs += promptMs
  clock.answerMs += answerMs
  clock.answerTokens += answerTokens
  return answer
}

export const inSeconds = (ms: number): string => `${(ms / 1000).toFixed(1)} s`

export const lookStats = (clock: LookClock, downloadsMs = 0): string =>
  [
    `${clock.pictures} Bilder geladen ${inSeconds(clock.picturesMs)} nebeneinander, ${clock.reused} wiederverwendet`,
    `${clock.sheets} Kontaktbögen ${inSeconds(clock.sheetsMs)}`,
    `Übersicht ${clock.overviews}× ${inSeconds(clock.overviewsMs)}, Nahblick ${clock.close}× ${inSeconds(clock.closeMs)}, ${clock.closeReused} Nahblicke wiederverwendet`,
    `Modell: Laden ${inSeconds(clock.loadMs)}, Lesen ${inSeconds(clock.promptMs)}, Schreiben ${inSeconds(clock.answerMs)}, ${clock.answerTokens} Tokens`,
    `Warten aufs Modell ${inSeconds(clock.waitMs)} nebeneinander`,
    `Downloads ${inSeconds(downloadsMs)} nebeneinander`,
  ].join('; ')
