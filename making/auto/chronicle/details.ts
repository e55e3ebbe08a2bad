/*
 * Carries what a finished film has shown into the details of its project folder. Sheets are copied
 * first, since their new paths go into the entries; then a model may tell what changed, and its
 * words are joined with the film's own looks, pictures and camera style into one patch. A failure
 * while doing so becomes a warning for the caller, while a stop is passed on.
 */
import { listIn, messageOf, recordsIn, textIn } from '@/common/basics'
import { meantBy, type ProjectDetailsPatch } from '@/common/details'
import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import {
  askForProjectDetailsUpdate,
  cameraAndEditingFromStyle,
  type Entity,
  isOrdered,
  isSeenOtherwise,
  knownOf,
} from '@/making/script'
import { addProjectDetailsImages, updateProjectDetails } from '@/making/world/details'
import type { AutoDeps } from '../deps'
import { joinPresent } from '../prompts/words'
import type { AutoVideoManifest } from '../records'
import { wishedEpisode } from '../setup/episode'
import { referenceName } from '../setup/series'

/**
 * Caps how much of a reference's story is stored as the summary of its episode.
 */
const SUMMARY_LETTERS = 1500

/** Copies the sheets of a run into the folder, where later films find them; each film has its own names. */
async function copySheets(
  { references, runId, storyboard, details }: AutoVideoManifest,
  folder: { path: string },
): Promise<{ id: string; path: string }[]> {
  const { entities } = storyboard!
  // Leaves out whoever the details say is seen differently now, such as somebody injured or dead,
  // so that passing looks do not become the model for later films.
  const lasting = entities.filter((entity) => !isSeenOtherwise(knownOf(details, entity, entities)))
  // Sheets that came from the folder are already there; those inherited from elsewhere are copied.
  // Run "run00002" names Anna's master "anna-run00002__master".
  const sheets = lasting.flatMap(({ id }) =>
    Object.entries(references.packs[id] ?? {}).flatMap(([view, { path, inherited }]) =>
      path && inherited !== 'folder'
        ? [{ id, sourcePath: path, name: `${id}-${runId.slice(-8)}__${view}` }]
        : [],
    ),
  )
  const paths = await addProjectDetailsImages(folder, sheets)
  // Paths match the sheets by index; a sheet without a path is dropped, so only real copies are
  // counted and linked.
  return sheets.flatMap(({ id }, index) => (paths[index] ? [{ id, path: paths[index] }] : []))
}

/** As the film shows them. */
function looksOf({ kind, descriptor, wardrobe, gear, anchors, lighting, ambience }: Entity): object {
  // The first field has a role of its own: shownIn puts an ordered change there, so the
  // description has to stay first in both shapes.
  if (kind === 'character') return { appearance: descriptor, wardrobe: joinPresent([wardrobe, gear], ', ') }
  return { description: descriptor, ...(kind === 'environment' && { anchors, light: lighting, ambience }) }
}

/** What the film adds: new pictures, what the model tells, and the looks of whom there was neither a word nor a picture. */
function shownIn(
  { storyboard, details }: AutoVideoManifest,
  kind: Entity['kind'],
  told: unknown,
  copies: Awaited<ReturnType<typeof copySheets>>,
): object[] {
  const { entities } = storyboard!
  const film = entities
    .filter((entity) => entity.kind === kind)
    .map((entity) => {
      const known = knownOf(details, entity, entities)
      // formerNames is lifted to the top so that meantBy gets it with the entity when it matches
      // the model's entries.
      return { ...entity, known, formerNames: known?.formerNames }
    })
  const entries = recordsIn(told)
  // Answers the very object from film, which is why the comparison by identity below works.
  const shownBy = ({ name }: (typeof entries)[number]) =>
    meantBy({ name: textIn(name) }, film, { isPerson: kind === 'character' })
  const shown = film.map((entity) => {
    const { id, change, known } = entity
    const isChanged = isOrdered(entity)
    const looks = Object.entries(looksOf(entity))
    const written = new Map(Object.entries(known ?? {}))
    // Open means without pictures and not marked as seen differently; somebody new to the details
    // has no pictures either.
    const isOpen = !known?.images.length && !isSeenOtherwise(known)
    // The film's looks only fill blanks: a wardrobe already written stays, while an empty
    // appearance is taken from the descriptor.
    const unsaid = looks.filter(([name]) => isOpen && !String(written.get(name) ?? ''))
    // Empty values are dropped here, so a blank from the model does not cover a look filled in
    // from the film.
    const words = entries
      .filter((entry) => shownBy(entry) === entity)
      .flatMap((entry) => Object.entries(entry).filter(([, value]) => value))
    // Later parts win: the model's words go over the looks, and id, name and images go over both,
    // so the model cannot rename a known entry. For a known entity with an ordered change, only
    // the first look is set, to the change itself.
    return {
      ...Object.fromEntries(known && isChanged ? [[looks[0]![0], change]] : unsaid),
      ...Object.fromEntries(words),
      id: known?.id,
      name: known?.name ?? entity.name,
      images: copies.flatMap((copy) => (copy.id === id ? copy.path : [])),
      isChanged,
      isKnown: Boolean(known),
    }
  })
  // Entries that match nobody in the film are passed on as the model gave them.
  return [...shown, ...entries.filter((entry) => !shownBy(entry))]
}

/** What a reference film says of camera and cuts; words of the model go before it. */
function cameraOf({ referenceStyle, brief, details }: AutoVideoManifest, own: unknown) {
  const name = referenceName(brief)
  const measured = cameraAndEditingFromStyle(referenceStyle?.rhythm, { referenceName: name })
  // The reference's look is used only while the details have no camera summary of their own.
  const look = details?.cameraAndEditing?.summary ? null : referenceStyle?.styleBible
  const seen = look && {
    summary: look.look,
    cameraMoves: look.camera,
    colour: [look.grade, look.palette.join(', ')].filter(Boolean).join(' — '),
    source: `Referenz: ${name || 'Video'}`,
  }
  // Measured values go over the seen ones, and the model's words over both. With neither, the
  // model's part is returned untouched, even if undefined.
  return measured || seen ? { ...seen, ...measured, ...(own as object) } : own
}

/** Writes what a film has shown into the facts of its folder. Answers what went wrong. */
export async function updateDetails(
  run: AutoVideoManifest,
  transport: QwenTransport | null,
  { tell, projectPath }: AutoDeps,
  { throwIfStopped }: StepControl,
): Promise<string[]> {
  const { brief, details, referenceStyle, runId } = run
  const storyboard = run.storyboard!
  const folder = brief.projectFolder
  // Without a folder path or loaded details there is nothing to write to, so it ends before
  // telling anything.
  if (!folder?.path || !details) return []
  const { name } = folder
  const warnings: string[] = []
  // A missing, zero or unreadable episode number counts as 1.
  const episode = Number(brief.episodeNo) || 1
  tell({ phase: 'projectDetails', status: 'running', folder: name })
  try {
    const copies = await copySheets(run, folder)
    const request = { storyboard, details, episodeNo: episode, brief, projectPath }
    const written = transport && (await askForProjectDetailsUpdate({ transport, ...request }))
    // Checked between the model's answer and the writing, so a run stopped meanwhile leaves the
    // details as they were.
    throwIfStopped()
    if (!written)
      warnings.push(
        'Die Projekt-Details wurden nur knapp ergänzt — das Modell hat keine ausführliche Fortschreibung geliefert.',
      )
    // Stands in when no model has answered: one episode with the logline as its summary.
    const plain = { n: episode, title: storyboard.title, summary: storyboard.logline, projectPath }
    const patch: ProjectDetailsPatch = written ?? { episodes: [plain] }
    const story = referenceStyle?.story
    // In a folder without episodes, a reference that the new film continues is entered as episode
    // 1, so the story has its beginning there.
    const isFirst = story && wishedEpisode(brief) && details.episodes.length === 0
    const before = isFirst
      ? [
          {
            n: 1,
            title: `Referenz: ${referenceName(brief) || 'Video'}`,
            summary: story.text.slice(0, SUMMARY_LETTERS),
            projectPath: '',
          },
        ]
      : []
    // Spread last over each episode of the patch, so run, look and order come from this run
    // whatever the model wrote. The reference's entry does not get them.
    const made = { runId, look: storyboard.styleBible.look, order: brief.prompt }
    // The lists built here replace those of the patch, which they have already taken in.
    const whole = {
      ...patch,
      characters: shownIn(run, 'character', patch.characters, copies),
      places: shownIn(run, 'environment', patch.places, copies),
      objects: shownIn(run, 'object', patch.objects, copies),
      episodes: [...before, ...listIn(patch.episodes).map((entry) => ({ ...(entry as object), ...made }))],
      cameraAndEditing: cameraOf(run, patch.cameraAndEditing),
    } as ProjectDetailsPatch
    // The numbers told below come from the merged result, not from this film alone.
    const { characters, chronicle } = await updateProjectDetails(folder, whole, {
      episode,
      // What it has told before stays while the model says nothing new.
      replaces: [...(brief.replaces ?? []), ...(written ? [runId] : [])],
    })
    tell({
      phase: 'projectDetails',
      status: 'saved',
      folder: name,
      images: copies.length,
      characters: characters.length,
      chronicle: chronicle.length,
    })
    return warnings
  } catch (error) {
    // A stop raised inside the try lands here as well; checking again passes it on instead of
    // reporting a failed save.
    throwIfStopped()
    warnings.push(`Die Projekt-Details von „${name}“ konnten nicht gespeichert werden: ${messageOf(error)}`)
    tell({ phase: 'projectDetails', status: 'unsaved', folder: name })
    return warnings
  }
}
