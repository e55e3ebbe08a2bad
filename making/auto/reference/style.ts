/*
 * Works out which look, cut and story a new film takes over from a reference picture or film. An
 * analysis that exists already is preferred to a new one, and its digest leads to what earlier
 * runs found out. The look comes from the gateway, from a model on this computer or from memory,
 * and a failed source gives way to the next where there is one. The story needs an analysis and is
 * read before the gateway describes the look, because it helps to choose the frames. What was
 * learned is stored at the end, after a last check that nobody has stopped the run.
 */
import { messageOf } from '@/common/basics'
import { desktop } from '@/host/bridge'
import { analysisSourceFieldFor, engineDeclarationWarning, readAnalysisEngine } from '@/making/analysis'
import { measureReferenceStyle, type ReferenceStory } from '@/making/script'
import type { Listening } from '../deps'
import type { ReferenceStyle } from '../records'
import { lookFramesOf } from './frames'
import { HERE, type Look, lookOfGateway, lookSeenHere } from './look'
import { hasGateway, note, type Readers, warn } from './readers'
import {
  type AnalysedReference,
  analysed,
  canAnalyse,
  fileOf,
  keptAnalysis,
  type Reference,
  SAVED,
  savedAnalysis,
} from './record'
import { digestOfPicture, type Remembered, recall, remember } from './remembered'
import { captionsOf, storyOf, withCaptions } from './story'

const ONLY_LOOK =
  'Ohne die Videoanalyse folgt der Film nur dem Look der Referenz, nicht ihrem Schnitt und ihrer Geschichte. Einrichten kannst du sie im Menü eines Videos unter „Video analysieren…“.'
const ONLY_STORY =
  'Die Datei der Referenz ist nicht mehr da: Der Film folgt ihrem Schnitt und ihrer Geschichte, und nicht ihrem Look.'
/**
 * Told apart by identity further down, so this very object has to be passed on and not a copy.
 */
const NO_LOOK: Look = { styleBible: null, category: null, writtenBy: SAVED }
const FROM_BEFORE = 'Analyse dieses Videos aus einem früheren Lauf wird verwendet'

/** The analysis that is there already: one that the user saved, or that of an earlier run. */
async function earlierAnalysis(reference: Reference, readers: Readers, { onEvent }: Listening) {
  if (reference.saved) {
    onEvent({ stage: 'saved', summary: 'Gespeicherte Analyse wird verwendet' })
    return savedAnalysis(reference)
  }
  const kept = reference.kind === 'image' ? null : await keptAnalysis(await fileOf(reference))
  if (kept) {
    onEvent({ stage: 'saved', summary: FROM_BEFORE })
    note(readers, `${FROM_BEFORE}.`)
  }
  return kept
}

/**
 * Null means that the film has to do without an analysis. Only for a film is that worth a warning,
 * as a picture has no cut or story to lose.
 */
async function newAnalysis(reference: Reference, readers: Readers, on: Listening) {
  if (await canAnalyse()) return analysed(await fileOf(reference), 'reference', on)
  if (reference.kind !== 'image') warn(readers, ONLY_LOOK)
  return null
}

/** Who and what is in a film; without an answer the new one follows only its look. */
async function toldBy(
  { record }: AnalysedReference,
  known: Remembered['captions'],
  { sourcePath }: Reference,
  readers: Readers,
  on: Listening,
) {
  const { ask } = readers
  let captions = known
  try {
    // An empty map counts as known, so a film whose shots had nothing to ask about is not asked
    // again.
    if (!captions && ask && sourcePath)
      captions = await captionsOf(record, sourcePath, ask, on).catch((error: unknown) => {
        // A stop must get through here; otherwise it would pass for a model that failed, and the
        // run would go on.
        on.signal.throwIfAborted()
        // What is said and how it is cut tells the story too.
        console.warn('[autovideo] the shots of the reference were not looked at:', messageOf(error))
        return undefined
      })
    return { captions, story: await storyOf(withCaptions(record, captions ?? {}), sourcePath, on) }
  } catch (error) {
    on.signal.throwIfAborted()
    warn(
      readers,
      `Geschichte der Referenz nicht gelesen (${messageOf(error)}) — nur der Look wird übernommen, Personen und Orte nicht.`,
    )
    // The captions were paid for already, so they are handed on to be remembered even when the
    // story fails.
    return { captions, story: null }
  }
}

/** What was found out about a film outlives the film: one that has gone is not looked at again. */
async function withoutGoneFilm(reference: Reference): Promise<Reference> {
  const { saved, sourcePath } = reference
  // Only a saved analysis can stand in for a film that has gone; without one the reference is left
  // as it was given.
  if (!saved || !sourcePath) return reference
  const { fs } = desktop()
  const facts = await fs.stat(sourcePath).catch(() => null)
  // From here on the empty path is the sign that the film has gone: no frames are cut from it and
  // no mouths compared.
  return facts?.success ? reference : { ...reference, sourcePath: '' }
}

export async function resolveReferenceStyle(
  asked: Reference,
  readers: Readers,
  on: Listening,
): Promise<ReferenceStyle> {
  const { ask } = readers
  const reference = await withoutGoneFilm(asked)
  const { kind, sourcePath, saved } = reference
  const isImage = kind === 'image'
  const frames = (story: ReferenceStory | null) => {
    on.onEvent({ stage: 'style', summary: 'Look wird aus Bildern der Referenz beschrieben' })
    return lookFramesOf(reference, story, (message) => warn(readers, message))
  }
  if (!saved && !sourcePath)
    throw new Error('Die Referenz hat keinen Dateipfad — bitte noch einmal anhängen.')

  // Asked first: nobody waits minutes for an analysis that leads nowhere.
  const isGatewayThere = await hasGateway(readers, on.signal)
  const canLook = sourcePath !== ''
  // A film that has gone passes this check, since its saved analysis still tells its cut and story
  // without anyone to look at pictures.
  if (!isGatewayThere && !ask && canLook)
    throw new Error('Weder ein Gateway noch ein Modell, das Bilder ansieht, ist eingerichtet.')

  let film: AnalysedReference | null = await earlierAnalysis(reference, readers, on)
  // A picture is known by its own bytes, a film by the digest in its analysis. A film without an
  // earlier analysis has none yet, and then nothing is recalled.
  let digest = isImage ? await digestOfPicture(sourcePath) : film?.record.source?.sha256
  let known = await recall(digest)
  // With a gateway there, a remembered look that was written on this computer is described anew.
  // It stays in what is known, as a way out for a film that has gone.
  const isOutdated = isGatewayThere && known.look?.writtenBy === HERE
  let look: Look | undefined = isOutdated ? undefined : known.look
  if (look && isImage) note(readers, 'Der Look dieses Bildes aus einem früheren Lauf wird verwendet.')
  // Without a gateway the look does not wait for an analysis, so the frames are chosen without a
  // story. The check above has made sure that there is a model to ask.
  if (!look && !isGatewayThere && canLook) look = await lookSeenHere(await frames(null), ask!)
  on.signal.throwIfAborted()

  // Without the gateway a picture has nothing to tell but its look.
  if (!film && !(isImage && look)) film = await newAnalysis(reference, readers, on)
  // A new analysis brings the digest only now, so what is known has to be read again before the
  // captions are needed.
  if (!digest && film) {
    digest = film.record.source?.sha256
    known = await recall(digest)
  }
  const { story, captions } =
    film && !isImage ? await toldBy(film, known.captions, reference, readers, on) : { story: null }

  const engine = readAnalysisEngine()
  const analysisSource =
    isGatewayThere && film ? await analysisSourceFieldFor(engine, { explicit: true }) : null
  if (!look && film && isGatewayThere) {
    warn(readers, await engineDeclarationWarning(engine))
    try {
      look = await lookOfGateway(film, await frames(story), { kind, analysisSource }, on.signal)
    } catch (error) {
      on.signal.throwIfAborted()
      // With no model here to step in, the gateway's error is the answer. For a film that has gone
      // the run goes on, because its cut and story are still of use.
      if (!ask && canLook) throw error
      if (canLook) warn(readers, `Ein Modell auf diesem Computer beschreibt den Look: ${messageOf(error)}`)
    }
  }
  if (!look && !canLook) {
    // Here even an outdated look is better than none.
    look = known.look ?? NO_LOOK
    if (look === NO_LOOK) warn(readers, ONLY_STORY)
  }
  if (!look) {
    // Reached when a gateway is there but no analysis: the gateway describes a look only together
    // with one.
    if (!ask) throw new Error('Für das Gateway muss die Videoanalyse eingerichtet sein.')
    look = await lookSeenHere(await frames(story), ask)
  }
  on.signal.throwIfAborted()
  // A look without a style bible or written as a fallback is not stored, so a later run can try
  // for a better one. Fields left out here keep the value that was remembered before.
  await remember(digest, {
    ...(look.styleBible && look.writtenBy !== 'fallback' && { look }),
    ...(captions && { captions }),
  })

  return {
    ...look,
    kind,
    engine: film?.engine ?? 'bilder',
    transport: film?.transport ?? '',
    analysisSource: analysisSource ?? undefined,
    // A picture has no rhythm, and no camera that stands still.
    rhythm: film && !isImage ? measureReferenceStyle(film.record) : null,
    story,
    digest,
    reference: { ...asked, thumbnailUrl: null },
  }
}
