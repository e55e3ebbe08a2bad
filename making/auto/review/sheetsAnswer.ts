/*
 * Carries a user's answer about the sheets into the state of the run. Deletions take entities out
 * of the film and have its scenes rewritten; notes are sorted into wishes for pictures, voices and
 * missing things, and the ids they concern are queued to be made again. State is read through
 * `ctl.state()` and written through `ctl.keep`, so steps that build on each other have to run in
 * order: the notes are kept before missing things are added. Spoken lines in an old voice are
 * dropped in a step of their own.
 */
import { mapValues } from '@/common/basics'
import type { ReviewAnswer } from '@/making/chat/messages'
import type { StepControl } from '@/making/runs'
import {
  allShots,
  assignShotJoins,
  type Entity,
  mapShots,
  type ShotState,
  type Storyboard,
} from '@/making/script'
import { superviseContinuity } from '../bodies/supervise'
import { addMissingEntities } from '../census'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'
import { type AskJson, askJsonWith, runTransport } from '../transport'
import { type Looks, readNote } from './readNote'
import { removeEntitiesFromFilm } from './remove'
import { entityOfItem, MISSING_ITEM } from './sheetItems'

type Ctl = StepControl<AutoVideoManifest>

/** Takes out of the film what the user doesn't want; false when nothing was. */
export async function applyDeletions(
  { deleted: marked = [] }: ReviewAnswer,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<boolean> {
  // Ids that the film doesn't hold, such as one deleted earlier, are passed over. When none is
  // left this returns false before a model is asked or anything is told.
  const known = new Set(ctl.state().storyboard!.entities.map(({ id }) => id))
  const ids = marked.map(entityOfItem).filter((id) => known.has(id))
  if (ids.length === 0) return false
  const { names, isNamed, places } = await removeEntitiesFromFilm({
    ids,
    transport: runTransport(deps, ctl),
    ctl,
  })
  const deleted = `Gelöscht: ${names.join(', ')}`
  // An empty place means that the scenes of a deleted one found no other, so the user is asked to
  // name it later.
  const moved = places.map((place) =>
    place
      ? ` Was dort geschah, spielt jetzt in „${place}“.`
      : ' Was dort geschah, hat jetzt keinen festen Ort: Schreib bei der Freigabe des Drehbuchs, wo es spielen soll.',
  )
  deps.tell(
    isNamed
      ? {
          phase: 'warning',
          message: `${deleted} — das Sprachmodell hat aber nicht alle Szenen neu geschrieben. Prüfe bei der Freigabe des Drehbuchs, wo noch davon die Rede ist.${moved.join('')}`,
        }
      : {
          phase: 'reference',
          message: `${deleted} — die Szenen wurden ohne sie neu geschrieben.${moved.join('')}`,
        },
  )
  return true
}

/** Puts into the film what the user has missed since the last round. */
async function addMissing(deps: AutoDeps, ctl: Ctl): Promise<void> {
  // `missingDone` counts the notes already dealt with, and new ones are appended at the end. With
  // three notes and a count of 2, only the third goes to the model.
  const { notes, missingDone = 0, storyboard, census, referenceStyle } = ctl.state()
  const missing = notes?.missing ?? []
  if (missing.length <= missingDone) return
  const known = new Set(storyboard!.entities.map(({ id }) => id))
  const {
    storyboard: whole,
    added,
    unseen,
  } = await addMissingEntities({
    storyboard: storyboard!,
    notes: missing.slice(missingDone),
    story: referenceStyle?.story,
    census,
    askJson: askJsonWith(runTransport(deps, ctl)),
  })
  // Found by comparing ids before and after, as sheets are queued by id; `added` serves the
  // message alone.
  const fresh = whole.entities.flatMap(({ id }) => (known.has(id) ? [] : [id]))
  // The count moves to the end even when nothing was added, so a fruitless note isn't asked again
  // and the user has to write a new one. New sheets join those already queued instead of replacing
  // them.
  await ctl.keep(({ redrawSheets = [] }) => ({
    storyboard: assignShotJoins(whole, { cuts: !factsOf(ctl.state()).seamless }),
    missingDone: missing.length,
    redrawSheets: [...redrawSheets, ...fresh],
  }))
  deps.tell(
    added.length > 0
      ? { phase: 'reference', message: `Nachgetragen: ${added.join(', ')}.` }
      : {
          phase: 'warning',
          message: `Nichts nachgetragen zu: ${missing.slice(missingDone).join(' / ')} — beschreib es noch einmal genauer.`,
        },
  )
  if (unseen.length > 0)
    deps.tell({
      phase: 'warning',
      message: `Noch in keinem Bild: ${unseen.join(', ')}. Schreib bei der Freigabe des Drehbuchs an die Bilder, in denen das zu sehen sein soll.`,
    })
}

/** Clips that speak by themselves get the wish with their order; there is nothing to speak anew. */
async function leaveToClips(voices: readonly string[], { tell }: AutoDeps, ctl: Ctl): Promise<void> {
  for (const { id, name } of ctl.state().storyboard!.entities)
    if (voices.includes(id)) {
      const message = `Die Stimme von ${name} entsteht mit den Clips — dort gilt dein Wunsch.`
      tell({ phase: 'reference', message })
    }
  // The wishes stay in the notes; only the queue is emptied, so that no voice is made anew for
  // them.
  await ctl.keep({ redrawVoices: [] })
}

/** Whoever gets another dress wears it under their coat, too, and in an episode that begins in the clothes of the last. */
async function dressAnew(
  storyboard: Storyboard,
  dressed: readonly string[],
  askJson: AskJson | null,
  ctl: Ctl,
): Promise<Storyboard> {
  // Clothes are worked out again only if a shot's end state says what one of these people wears.
  // Otherwise, or without a model, the storyboard goes back as it came, new looks included.
  const isTold = allShots(storyboard).some(({ state }) => dressed.some((id) => state?.end[id]?.wears))
  if (!isTold || !askJson) return storyboard
  const entities = storyboard.entities.map((entity) =>
    dressed.includes(entity.id) ? { ...entity, leftAs: undefined } : entity,
  )
  const { throwIfStopped } = ctl
  // Takes `wears` from the redressed people alone; the rest of their state, and everybody else's,
  // stays.
  const undressed = (people: ShotState['start']) =>
    mapValues(people, ({ wears, ...body }, id) => (dressed.includes(id) ? body : { ...body, wears }))
  // The old clothes have to go from both start and end before continuity is supervised, or they
  // would still stand in the states it is given.
  const before = mapShots({ ...storyboard, entities }, ({ state, ...shot }) => ({
    ...shot,
    ...(state && { state: { ...state, start: undressed(state.start), end: undressed(state.end) } }),
  }))
  const followed = await superviseContinuity(before, { askJson, throwIfStopped })
  // Joins are assigned anew because the states of the shots may differ now.
  return assignShotJoins(followed.storyboard, { cuts: !factsOf(ctl.state()).seamless })
}

/** Notes what has to be made again: pictures, voices, or both; and nothing else. */
export async function applySheetNotes(
  { flags }: ReviewAnswer,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<{ sheets: string[]; voices: string[]; hasNew: boolean }> {
  const { storyboard, notes = {}, voiceRounds = {}, sheetFailures = {}, references } = ctl.state()
  // Copies, since the loop writes into them; the kept state must not change before `ctl.keep`.
  const wishes = {
    sheets: { ...notes.sheets },
    voices: { ...notes.voices },
    missing: [...(notes.missing ?? [])],
  }
  const rounds = { ...voiceRounds }
  const looks = new Map<string, Looks & Pick<Entity, 'change'>>()
  const askJson = askJsonWith(runTransport(deps, ctl))
  const sheets: string[] = []
  const voices: string[] = []
  const others: string[] = []
  for (const { itemId, note } of flags) {
    const id = entityOfItem(itemId)
    const entity = storyboard!.entities.find((one) => one.id === id)
    if (!note.trim()) continue
    // Has to come before the entity check: this card belongs to no entity, and the next line would
    // skip its note.
    if (itemId === MISSING_ITEM) wishes.missing.push(note)
    if (!entity) continue
    const { picture, voice } = await readNote(entity, note, askJson)
    // Whoever marks a sheet that failed wants it drawn, whatever else they say.
    const isMissing = sheetFailures[id] !== undefined && !references.packs[id]
    // A failed sheet is queued even if the note speaks only of the voice, so one note can fill
    // both lists.
    if (picture || isMissing) sheets.push(id)
    if (picture) {
      wishes.sheets[id] = picture.change
      const { change, isOther } = picture
      // For another design `change` is set to undefined, not left out, so that spreading the looks
      // onto the entity also wipes a change from an earlier round.
      looks.set(id, { ...picture.looks, change: isOther ? undefined : change })
      if (isOther) others.push(id)
    }
    if (voice) {
      voices.push(id)
      wishes.voices[id] = voice
      // Counts the voice wishes of each character over all rounds: the first gives 1, the next 2.
      rounds[id] = (rounds[id] ?? 0) + 1
    }
    if (!picture && !voice && !isMissing) {
      const message = `„${note}“ bei ${entity.name}: Daran war nichts zu ändern. Schreib, was anders sein soll.`
      deps.tell({ phase: 'warning', message })
    }
  }
  const hasNew = wishes.missing.length > (notes.missing?.length ?? 0)
  const again = { redrawSheets: sheets, redrawVoices: voices, changedSheets: voices }
  const entities = storyboard!.entities.map((entity) => ({ ...entity, ...looks.get(entity.id) }))
  // Either wardrobe or gear is enough to count as redressed; other looks leave the clothes in the
  // shots alone.
  const dressed = [...looks].flatMap(([id, { wardrobe, gear }]) =>
    (wardrobe ?? gear) === undefined ? [] : id,
  )
  const film = await dressAnew({ ...storyboard!, entities }, dressed, askJson, ctl)
  // A sheet queued now loses its old mark in `otherSheets` and gets it back only if this note asks
  // for another design. With a and b marked and only a queued for a small change, b remains.
  await ctl.keep(({ otherSheets = [] }) => ({
    notes: wishes,
    otherSheets: [...otherSheets.filter((id) => !sheets.includes(id)), ...others],
    voiceRounds: rounds,
    storyboard: film,
    ...again,
  }))
  if (factsOf(ctl.state()).speechInClip) await leaveToClips(voices, deps, ctl)
  // Must follow the `keep` above: it reads the new notes from the state and appends to
  // `redrawSheets`, which that `keep` sets afresh.
  if (hasNew) await addMissing(deps, ctl)
  return { sheets, voices, hasNew }
}

/** The lines of everybody who got another voice have to be spoken in it; false when there are none. */
export async function forgetOldVoices(ctl: Ctl): Promise<boolean> {
  const { newVoices = [], assets } = ctl.state()
  const kept = Object.entries(assets.lines).filter(([, { speaker }]) => !newVoices.includes(speaker))
  const isOld = kept.length < Object.keys(assets.lines).length
  // The list is emptied together with the lines, so that lines spoken later in the new voice
  // aren't thrown away by the next call.
  await ctl.keep({ newVoices: [], assets: { ...assets, lines: Object.fromEntries(kept) } })
  return isOld
}
