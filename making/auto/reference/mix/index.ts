/*
 * Reads the files attached to a brief and sums them up for whoever writes the script. resolveMix
 * goes through the sources one after another, gathering speech from the analysis and a description
 * from the model that sees. Then it has the gateway tell how the followed film is built, with the
 * gathered speech as research, so the loop has to run first. A file that can't be read, or a
 * structure that can't be told, becomes a warning and leaves a gap, while a cancelled run throws.
 */
import { getOrMake, messageOf } from '@/common/basics'
import { desktop } from '@/host/bridge'
import { analysisSourceFieldFor, readAnalysisEngine, type UploadAnalysis } from '@/making/analysis'
import { type BriefMixSource, nearestAspectId } from '@/making/generation'
import { GATEWAY_BUSY, runProPipeline } from '@/making/pro'
import { fileOnDisk } from '@/making/world/media'
import type { AutoBrief } from '../../brief'
import type { Listening } from '../../deps'
import type { MixReading } from '../../records'
import { lookFramesOf } from '../frames'
import { contentOf } from '../look'
import { hasGateway, note, type Readers, warn } from '../readers'
import { analysed, canAnalyse, keptAnalysis } from '../record'
import { type Said, saidText, spokenTextOfRecord } from './said'
import {
  captionStyleFromReference,
  musicWordOfGeneration,
  referenceStructureText,
  type ToldStructure,
} from './structure'

type Film = Pick<BriefMixSource, 'name' | 'sourcePath'>

const NO_EARS =
  'Was in deinen Videos gesagt wird, kann die Videoanalyse hier nicht hören: Dafür fehlt ihr ein Sprachmodell. Du lädst es im Menü eines Videos unter „Video analysieren…“ mit „Auch Gesprochenes mitschreiben“.'

/** Analyses each file once, however often it is asked for; null where that is not possible. */
function filmReader(readers: Readers, on: Listening) {
  // Keyed by path, because the followed film is often one of the sources too and resolveMix asks
  // for it twice. A failure is kept as null, so the second request neither tries again nor warns
  // again.
  const found = new Map<string, Promise<UploadAnalysis | null>>()
  const read = async ({ sourcePath }: Film, label: string) => {
    const file = await fileOnDisk(sourcePath)
    // An earlier analysis is looked for before the engine's status, so it can serve even while the
    // engine isn't ready.
    return (await keptAnalysis(file)) ?? ((await canAnalyse()) ? analysed(file, label, on) : null)
  }
  return (film: Film, label: string): Promise<UploadAnalysis | null> =>
    getOrMake(found, film.sourcePath, () =>
      read(film, label).catch((error: unknown) => {
        // A cancelled analysis lands here as well; without this check it would pass for a bad file
        // and the run would go on.
        on.signal.throwIfAborted()
        warn(readers, `„${film.name}“ konnte nicht analysiert werden: ${messageOf(error)}`)
        return null
      }),
    )
}

/** What a file of the user shows; empty when nobody can look at it. */
async function shownIn(source: BriefMixSource, readers: Readers, { signal }: Listening): Promise<string> {
  const { ask } = readers
  if (!ask) return ''
  try {
    return await contentOf(await lookFramesOf(source, null, () => {}), ask)
  } catch (error) {
    signal.throwIfAborted()
    warn(readers, `„${source.name}“ konnte nicht angesehen werden: ${messageOf(error)}`)
    return ''
  }
}

/** Has the gateway tell how a film is built, from which the new one takes its parts. */
async function structureOf(
  { name, sourcePath }: Film,
  { analysisBlob, reportBlob }: UploadAnalysis,
  request: { prompt: string; research: string },
  { signal, onEvent }: Listening,
): Promise<ToldStructure | null> {
  const analysisSource = await analysisSourceFieldFor(readAnalysisEngine())
  // Turns percent into a fraction, so 45 becomes 0.45; a missing value counts as 0.
  const onProgress = ({ percent }: { percent?: number | null }) =>
    onEvent({ stage: 'transcode', summary: 'Video wird vorbereitet', progress: (percent ?? 0) / 100 })
  const { ffmpegEncodeAPI } = desktop()
  const small = await ffmpegEncodeAPI.transcodeForAnalysis({ inputPath: sourcePath }, { signal, onProgress })
  onEvent({ stage: 'gateway', summary: 'Aufbau der Referenz wird gelesen' })
  // Events are read to the end: a later script replaces an earlier one, and an error event throws
  // even when a script has already come.
  let script: ToldStructure | null = null
  const events = runProPipeline({
    ...request,
    referenceVideo: { path: small.path, name },
    referenceAnalysis: analysisBlob,
    referenceReport: reportBlob,
    analysisSource,
    auto: true,
    clips: 'generated',
    signal,
    onBusy: () => onEvent({ stage: 'gateway', summary: GATEWAY_BUSY }),
  })
  for await (const { event, data } of events) {
    if (event === 'narration_script') script = data
    if (event === 'error')
      throw new Error(String(data.message || data.error || 'Das Gateway konnte die Referenz nicht lesen.'))
  }
  return script
}

/** What is said and shown in the videos that the user has attached, and how the film they follow is built. */
export async function resolveMix(
  { mix, prompt, reference }: AutoBrief,
  readers: Readers,
  on: Listening,
): Promise<MixReading | null> {
  const sources = (mix?.sources ?? []).filter(({ sourcePath }) => sourcePath)
  const videos = sources.filter(({ kind }) => kind !== 'image')
  // A saved reference or a picture is not followed; the first attached video then takes its place.
  // With pictures alone nothing is followed and the gateway isn't asked.
  const isFilm = reference?.kind === 'video' && reference.sourcePath && !reference.saved
  const followed = isFilm ? reference : videos[0]
  if (sources.length === 0) return null
  const read = filmReader(readers, on)

  const said: Said[] = []
  const shown: string[] = []
  for (const source of sources) {
    on.signal.throwIfAborted()
    // Counts among the videos, so a picture between two of them leaves the labels at "Zielvideo 1"
    // and "Zielvideo 2". A single video gets no number.
    const place = videos.length > 1 ? ` ${videos.indexOf(source) + 1}` : ''
    const label = source.kind === 'image' ? source.name : `Zielvideo${place}`
    on.onEvent({ stage: 'source', summary: `${label} wird gelesen` })
    if (source.kind !== 'image') {
      const record = (await read(source, label))?.record
      // The list is still empty only at the first video, so the hint comes once at most.
      if (record?.run?.warnings?.some(({ stage }) => stage === 'asr') && said.length === 0)
        note(readers, NO_EARS)
      // Added even when the text is empty, which keeps one entry for each video; saidText leaves
      // the empty ones out.
      said.push({ name: source.name || label, text: spokenTextOfRecord(record) })
    }
    const content = await shownIn(source, readers, on)
    if (content) shown.push(`- „${source.name || label}“: ${content}`)
  }

  let script: ToldStructure | null = null
  if (followed && (await hasGateway(readers, on.signal))) {
    on.onEvent({ stage: 'reference', summary: 'Referenz wird gelesen' })
    const analysis = await read(followed, 'Referenz')
    const request = { prompt, research: saidText(said) }
    script =
      analysis &&
      (await structureOf(followed, analysis, request, on).catch((error: unknown) => {
        on.signal.throwIfAborted()
        warn(readers, `Der Aufbau der Referenz ist nicht bekannt: ${messageOf(error)}`)
        return null
      }))
  }
  on.signal.throwIfAborted()
  const seen = shown.length > 0 ? `WAS DIE ANGEHÄNGTEN DATEIEN ZEIGEN:\n${shown.join('\n')}` : ''
  const context = [referenceStructureText({ script, said }), seen].filter(Boolean).join('\n\n')
  // A script alone is enough for a context, since its heading is written in any case. Null means
  // there was neither script, speech nor description.
  if (!context) return null
  const generation = script?.generation
  return {
    script,
    said,
    context,
    subtitleStyle: captionStyleFromReference(generation),
    musicWord: musicWordOfGeneration(generation),
    ratioId: generation ? nearestAspectId(generation) : null,
  }
}
