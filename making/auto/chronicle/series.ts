/*
 * Records a finished episode in the bible of its series and tells the result. A model is asked for
 * the record first, with the storyboard as the fallback; then what must outlast the project is
 * kept beside the series, and its answer goes into the entry. The change is applied to the latest
 * state of the series, not to the one this run began with. A failed save is returned as a message
 * instead of thrown.
 */
import { textIn } from '@/common/basics'
import { mergeDesignedVoices, type VoiceCast } from '@/common/voices'
import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import { addEpisodeToSeries, askForEpisodeRecord, changeSeries, stillOpen } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { beginningOf } from '../setup/series'
import { keepBeside } from './beside'

/** Adds the episode to its series, so that the next one knows of it. Answers what went wrong. */
export async function addEpisode(
  run: AutoVideoManifest,
  transport: QwenTransport | null,
  deps: AutoDeps,
  { throwIfStopped }: StepControl,
): Promise<string[]> {
  const { fs, libraryPath, tell } = deps
  const {
    series,
    brief,
    runId,
    designedVoices = {},
    voices = {},
    world,
    referenceFaces,
    referenceStyle,
  } = run
  const storyboard = run.storyboard!
  if (!series) return []
  // A missing number becomes NaN and counts as episode 1, as does 0.
  const episodeNo = Number(brief.episodeNo) || 1
  const open = [...stillOpen(series, 'openThreads'), ...stillOpen(series, 'planted')]
  const answer = transport && (await askForEpisodeRecord({ transport, storyboard, episodeNo, open }))
  // Nothing has been kept or saved up to here, so a run that is stopped leaves the series as it
  // was.
  throwIfStopped()
  // An answer without a summary still lends its end state. The rest comes from the storyboard, and
  // empty hooks are filtered out so that no blank thread stays open.
  const record = answer?.summary
    ? answer
    : {
        summary: storyboard.logline || storyboard.title,
        endState: answer?.endState ?? { characters: {}, places: {} },
        openThreads: [textIn(storyboard.spine?.hook)].filter(Boolean),
        planted: [textIn(storyboard.spine?.planted)].filter(Boolean),
      }
  const lasting = await keepBeside(
    series.id,
    run,
    mergeDesignedVoices(designedVoices as VoiceCast, voices, brief.language),
    deps,
  )
  // Another run may have added one since this one began.
  const { series: after, isSaved } = await changeSeries(fs, libraryPath, series, (latest) =>
    addEpisodeToSeries(latest, {
      runId,
      replaces: brief.replaces,
      known: series,
      projectPath: deps.projectPath,
      storyboard: { ...storyboard, brief: { ...storyboard.brief, episodeNo } },
      record,
      world,
      ...lasting,
      referenceFaces,
      madeAfter: referenceStyle?.story ? beginningOf(referenceStyle.story) : undefined,
      madeLike: referenceStyle?.isOnlyLook && referenceStyle.digest,
    }),
  )
  // Looked up by run, because the number told below is the one in the series as changed, not the
  // one reckoned above.
  const { n, summary, openThreads } = after.episodes.find((episode) => episode.runId === runId)!
  tell({
    phase: 'series',
    status: isSaved ? 'saved' : 'unsaved',
    seriesId: after.id,
    episodeNo: n,
    title: after.title,
    summary,
    openThreads,
  })
  // Without a library there is no place to save to, so that case is no failure worth a message.
  return isSaved || !libraryPath
    ? []
    : ['Die Serien-Bibel konnte nicht gespeichert werden — die nächste Folge kennt diese nicht.']
}
