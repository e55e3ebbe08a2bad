/*
 * Turns the state of a run into a flat list of German review cards. Scenes are first paired with
 * their title, then yield their sentence and shot cards; sketch cards follow for scenes in which
 * grey models have something to show, and the floor plans come last. Nothing is written back to
 * the run, so the prefix and ids in a card's id say what an answer is about. The storyboard has to
 * exist before this is called.
 */
import { tenths } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import type { ReviewItem } from '@/making/chat/messages'
import type { Scene, Shot } from '@/making/script'
import { afterStateLineDe } from '../bodies/describe'
import { readShot } from '../prompts/seen'
import type { AutoVideoManifest } from '../records'
import { sketchedOf } from '../rooms/sketched'
import { sketchedShots } from './scenes'

const FRAMINGS: Readonly<Record<string, string>> = {
  wide: 'Totale',
  full: 'Halbtotale',
  medium: 'Halbnah',
  close: 'Nah',
  detail: 'Detail',
}

const NO_SKETCH = 'Markieren und beschreiben, wie es aussehen soll — dann wird der Grundriss neu gemacht.'
const SKETCH =
  'Grobe 3D-Skizze: wo alle stehen, wie groß alles ist, wie sich die Personen bewegen. Markiere, was nicht stimmt; mit Zeit, wenn es eine bestimmte Stelle ist.'

const address = (path?: string | null) => toLocalMediaUrl(path) ?? ''
/**
 * The number is the place in the scene counted from 1: the third shot, framed 'close', is "Bild 3
 * (Nah)". A framing without a German word is called "Einstellung".
 */
const pictureName = (scene: Scene, { id, framing }: Pick<Shot, 'id' | 'framing'>) =>
  `Bild ${scene.shots.findIndex((shot) => shot.id === id) + 1} (${FRAMINGS[framing] ?? 'Einstellung'})`

interface Told {
  run: AutoVideoManifest
  scene: Scene
  /** "Szene 2". */
  title: string
}

function sentences({ run, scene, title }: Told): ReviewItem[] {
  const { storyboard, changedItems = [], inGerman = {} } = run
  // Undefined for an id that the storyboard doesn't hold, so callers bring their own fallback.
  const nameOf = (id: string) => storyboard!.entities.find((entity) => entity.id === id)?.name
  const place = scene.environmentId && nameOf(scene.environmentId)
  // Gives false or an object to spread; spreading false adds no key, so unchanged cards have no
  // `changed` at all.
  const changed = (id: string) => changedItems.includes(id) && { changed: true }
  const lines = scene.narration.map(({ id, kind, speaker, text }, index): ReviewItem => {
    // A speaker who is no entity is shown by the raw id. Without a speaker this stays empty, and
    // the text becomes "Handlung: …", as it does for a beat.
    const who = speaker === 'narrator' ? 'Erzähler' : speaker && (nameOf(speaker) ?? speaker)
    return {
      id: `line:${scene.id}:${id}`,
      kind: 'sentence',
      title: `${title}${place ? ` · ${place}` : ''} — Satz ${index + 1}`,
      text: kind === 'beat' || !who ? `Handlung: ${text}` : `${who}: „${text}“`,
      ...changed(id),
    }
  })
  // `inGerman` is keyed by the action text itself, not by the shot, so a rewritten action without
  // a new translation is shown as it stands.
  const pictures = scene.shots.map(
    (shot): ReviewItem => ({
      id: `shot:${scene.id}:${shot.id}`,
      kind: 'sentence',
      title: `${title} — ${pictureName(scene, shot)}`,
      text: [
        `Zu sehen: ${inGerman[shot.subjectAction || shot.action] ?? (shot.subjectAction || shot.action)}`,
        afterStateLineDe(shot, nameOf),
      ]
        .filter(Boolean)
        .join('\n'),
      ...changed(shot.id),
    }),
  )
  return [...lines, ...pictures]
}

function sketch({ run, scene, title }: Told): ReviewItem {
  const { sceneSketches, layoutErrors, changedScenes } = run
  const item = { id: `scene:${scene.id}`, kind: 'scene' as const, title: `3D-Skizze — ${title}` }
  const shots = sketchedShots(run, scene.id)
  // Without a sketched shot there is no moment to point at, so the card takes no times and gives
  // the reason instead. Reasons are kept per place, not per scene.
  if (shots.length === 0) {
    const reason = scene.environmentId && layoutErrors?.[scene.environmentId]
    const text = `Keine 3D-Skizze für diese Szene${reason ? `: ${reason}` : ''}. ${NO_SKETCH}`
    return { ...item, text, allowTime: false }
  }
  // The joined clip replaces the stills. Stills leave out shots without a first picture, while
  // `times` below lists every sketched shot.
  const joined = sceneSketches?.[scene.id]
  const stills = shots.flatMap(({ shot, first }) =>
    first ? [{ url: address(first), label: pictureName(scene, shot) }] : [],
  )
  return {
    ...item,
    text: SKETCH,
    ...(joined ? { video: { url: address(joined) } } : { images: stills }),
    times: shots.map(({ shot, start }) => ({
      label: pictureName(scene, shot),
      atS: tenths(start),
    })),
    allowTime: true,
    ...(changedScenes?.includes(scene.id) && { changed: true }),
  }
}

/** Every sentence and every picture of a film, its scenes as grey models, and its places from above. */
export function scriptItems(run: AutoVideoManifest): ReviewItem[] {
  const { scenes, entities } = run.storyboard!
  const told = scenes.map((scene, index): Told => ({ run, scene, title: `Szene ${index + 1}` }))
  // Plans are keyed by the id of their place, and `changedScenes` is searched for that id here but
  // for scene ids in the sketch cards, so it has to carry both kinds.
  const plans = Object.entries(run.layoutPlans ?? {}).map(
    ([id, path]): ReviewItem => ({
      id: `plan:${id}`,
      kind: 'plan',
      title: `Grundriss — ${entities.find((entity) => entity.id === id)?.name ?? id}`,
      images: [{ url: address(path), label: 'von oben' }],
      allowTime: false,
      ...(run.changedScenes?.includes(id) && { changed: true }),
    }),
  )
  // Animals, hands and things are nothing that grey models could show.
  const sketched = told.filter(({ scene }) =>
    scene.shots.some((shot) => sketchedOf(readShot(shot, run.storyboard!)) !== null),
  )
  return [...told.flatMap(sentences), ...sketched.map(sketch), ...plans]
}
