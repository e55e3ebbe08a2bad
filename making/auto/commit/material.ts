/*
 * Works out from a run's manifest how long the film is, where its clips and lines stand and which
 * captions and title lie over them. The layout is reckoned from the clips that exist, and the
 * texts, the check for holes and the closing warnings all draw on it. Nothing is kept between
 * calls, so a changed manifest gives a new result each time. The storyboard must already be there.
 */
import { buildCaptionClips, buildTitleClip } from '@/common/captions'
import { getLanguage } from '@/common/speech'
import {
  allLines,
  type NarrationLine,
  type PlannedShot,
  sumPlannedSeconds,
  timeLinesToShots,
} from '@/making/script'
import type { AutoDeps } from '../deps'
import { RunFault } from '../events'
import { factsOf, lineSeconds, plannedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { alternativeTo, faultOf } from '../setup/engines'
import { isSaidInClips } from '../speech/lines'

const seconds = Math.round
/** So much longer than ordered is worth a word. */
const LONGER = 1.2

/** Where every clip and every line stands. */
export function layoutOf(run: AutoVideoManifest) {
  const { brief, assets } = run
  // Shots without a file drop out here, which is what makes the lookups of their assets below sure
  // to succeed.
  const planned = plannedShots(run).filter(({ id }) => assets.shots[id])
  const byShot = (secondsOf: (shot: PlannedShot) => number) =>
    Object.fromEntries(planned.map((shot) => [shot.id, secondsOf(shot)]))
  // A clip whose length is 0 or unknown counts with its planned length.
  return timeLinesToShots(run.storyboard!, {
    shotSeconds: byShot(({ id, quantisedSeconds }) => assets.shots[id]!.durationS || quantisedSeconds),
    wantedSeconds: byShot((shot) => shot.wantedSeconds),
    lineSeconds: lineSeconds(run),
    language: brief.language,
  })
}

/** How long the clips are that were made, as the film shows them. */
export const madeSeconds = (run: AutoVideoManifest): number => layoutOf(run).videoSeconds

/** A film with too many holes is no film. */
export function checkWhole(run: AutoVideoManifest, deps: Pick<AutoDeps, 'hasKey'>): void {
  const planned = plannedShots(run)
  const missing = planned.filter(({ id }) => !run.assets.shots[id]).length
  const stills = planned.filter(({ id }) => run.assets.shots[id]?.substituted).length
  // With nothing planned both sides are 0, so an empty plan fails as well. A single planned shot
  // that is missing or a still fails too, although the limit below would let one pass.
  const isEmpty = missing + stills === planned.length
  // A third may be missing or stills, rounded down, but at least one: 9 shots bear 3, and 2 shots
  // bear 1.
  if (!isEmpty && missing + stills <= Math.max(1, Math.floor(planned.length / 3))) return
  const what = [
    missing > 0 && `${missing} fehlen ganz`,
    stills > 0 && `${stills} wurden durch ein Standbild ersetzt`,
  ].filter(Boolean)
  const [failure] = run.failures
  const { engine } = factsOf(run)
  throw new RunFault(
    `Von ${planned.length} geplanten Clips ${what.join(' und ')} — das Video wäre nur ${seconds(madeSeconds(run))} s statt der geplanten ${seconds(sumPlannedSeconds(planned))} s lang.${failure ? ` Der Fehler war: ${failure.error}` : ''}`,
    faultOf(engine, 'incomplete', alternativeTo(engine, run, deps)),
  )
}

/** The card at the beginning of an episode: the series, and which part of it this is. */
function titleOf({ brief, series, storyboard }: AutoVideoManifest) {
  const own = storyboard!.title
  const title = series?.title || own
  const episode = `${getLanguage(brief.language).episode} ${brief.episodeNo ?? 1}`
  // When the series has no title, the storyboard's already stands on the first line, so the second
  // gives just the episode.
  return { title, subtitle: own && own !== title ? `${episode}: ${own}` : episode }
}

/** Lines that nobody says as long as their clips are missing. */
function unsaidLines(run: AutoVideoManifest): NarrationLine[] {
  const planned = plannedShots(run)
  // A still counts as not made: it can't say the line.
  const isMade = ({ id }: { id: string }) => run.assets.shots[id]?.kind === 'video'
  return allLines(run.storyboard!).filter((line) => {
    const clips = planned.filter(({ lineId }) => lineId === line.id)
    const isSpoken = line.kind !== 'beat' && line.text.trim() !== ''
    // Lines with a recording are heard anyway, and those without a clip of their own have none to
    // wait for. One finished clip is enough for a line to count as said.
    return isSpoken && !run.assets.lines[line.id] && clips.length > 0 && !clips.some(isMade)
  })
}

/** Where every clip and every line stands, and the texts over them. */
export function materialOf(run: AutoVideoManifest) {
  const { brief, assets, runId } = run
  const storyboard = run.storyboard!
  const { type, speechInClip } = factsOf(run)
  const layout = layoutOf(run)
  const timings = Object.fromEntries(layout.lines.map((line) => [line.id, line]))

  const unsaid = new Set(unsaidLines(run).map(({ id }) => id))
  const heard = allLines(storyboard).flatMap((line) => {
    const { id, text, speaker, kind } = line
    const spoken = assets.lines[id]
    const isInClips = speechInClip || isSaidInClips(run, line)
    // A recording makes a line heard whatever its kind. Without one, it must be spoken in the
    // clips, have text and not be a beat.
    const isHeard = spoken || (isInClips && kind !== 'beat' && text.trim())
    if (!isHeard || unsaid.has(id) || !timings[id]) return []
    // The real length of the recording goes before the one in the layout.
    const durationS = spoken?.durationS || timings[id].durationS
    return [
      {
        lineId: id,
        text,
        speaker: speaker ?? 'narrator',
        kind,
        durationS,
        words: spoken?.words ?? undefined,
      },
    ]
  })
  // Exactly 12 characters: longer run ids are cut, and r1 is filled up with ten zeros. Runs that
  // agree in their first 12 share a batch id.
  const batchId = runId.slice(0, 12).padEnd(12, '0')
  // Who speaks alone needs no name.
  const isTalk = new Set(heard.map(({ speaker }) => speaker)).size > 1
  // A speaker that isn't a character, such as the narrator, gets no name even in a talk.
  const people = isTalk ? storyboard.entities.filter(({ kind }) => kind === 'character') : []
  const names = Object.fromEntries(people.map(({ id, name }) => [id, name]))
  // Null means that subtitles are off or that nothing is heard.
  const captionClips =
    brief.subtitles && heard.length > 0
      ? buildCaptionClips({
          lineResults: heard,
          lineTimings: timings,
          speakerNames: names,
          batchId,
          language: brief.language,
          style: brief.subtitleStyle,
        })
      : null
  const titleClip = type.dialogue ? buildTitleClip({ ...titleOf(run), batchId }) : null
  return { runId, storyboard, layout, assets, captionClips, titleClip }
}

/** What the user should know of the film, the most important last. */
export function closingWarnings(run: AutoVideoManifest, more: readonly string[]): string[] {
  const made = madeSeconds(run)
  const { targetSeconds } = run.brief
  // A failure is reported only while its shot or line still has no file, so one that a later
  // attempt made good is left out. For a target of 60 s, the length is mentioned above 72 s or
  // below 54 s, but not when it is 0.
  return [
    ...more,
    ...run.failures.flatMap(({ shotId, lineId, error }) =>
      shotId && !run.assets.shots[shotId]
        ? [`Shot ${shotId}: ${error}`]
        : lineId && !run.assets.lines[lineId]
          ? [`Sprachzeile ${lineId}: ${error}`]
          : [],
    ),
    ...unsaidLines(run).map(({ text }) => `Nicht zu hören, weil der Clip dazu fehlt: „${text}“`),
    ...(made > targetSeconds * LONGER
      ? [`Das Video ist ${seconds(made)} s statt ${seconds(targetSeconds)} s lang.`]
      : []),
    ...(made > 0 && made < targetSeconds * 0.9
      ? [
          `Das Video ist ${seconds(made)} s statt ${seconds(targetSeconds)} s lang — mehr hatte das Skript nicht herzugeben. Lieber kürzer als mit Pausen gestreckt.`,
        ]
      : []),
  ]
}
