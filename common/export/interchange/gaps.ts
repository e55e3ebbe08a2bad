import { firstOf } from '@/common/basics'
import { hasColorAdjustments } from '@/common/effects'
import {
  CLIP_KINDS,
  hasLostFile,
  holdsLooks,
  mediumOf,
  type TimelineClip,
  type TimelineTrack,
  type Transition,
} from '@/common/project'
import { sourceTimeAt } from '@/common/timeline'
import { editCode, MOST_SOUNDS } from './edl'
import { levelOf } from './level'
import { isUnmoved, placeOf } from './place'
import { comingOf, leavingOf, placedClips, withPrevious } from './placed'
import { heardTracks } from './prepare'
import { clipName, type InterchangeProject, pictureTracks, rateOf, shownClips, sourceOf } from './source'

/** The others are about sounds. */
const PICTURED = new Set(['edl', 'fcpxml', 'otio'])

const ROUNDING_S = 0.02

/** Whether a clip does more than to play a piece of its source at one pace. */
function hasDrawnPace(clip: TimelineClip): boolean {
  const shownAt = (part: number) => sourceTimeAt(clip, part * clip.duration)
  const [first, last] = [shownAt(0), shownAt(1)]
  return [0.37, 0.7].some((part) => Math.abs(first + part * (last - first) - shownAt(part)) > ROUNDING_S)
}

/** Clips that begin or end with something that the document has no place for. */
function cutInstead(format: string, { fps }: InterchangeProject, pictures: readonly TimelineTrack[]) {
  const [begin, end]: string[][] = [[], []]
  for (const [i, track] of pictures.entries()) {
    // Only the main storyline of such a document has transitions.
    if (format === 'fcpxml' && i === 0) continue
    const isLost = (change: { transition: Transition } | null, isAlone: boolean) =>
      change && (format !== 'edl' || editCode(change.transition, isAlone) === 'C')
    for (const { placed, previous, isFollowed } of withPrevious(placedClips(shownClips(track), fps))) {
      if (isLost(comingOf(placed, previous, fps), !previous)) begin!.push(clipName(placed.clip))
      if (isLost(leavingOf(placed, isFollowed, fps), true)) end!.push(clipName(placed.clip))
    }
  }
  return { begin: begin!, end: end! }
}

/** Pictures that other programs show elsewhere or in another size. */
const misplaced = (format: string, project: InterchangeProject, clips: readonly TimelineClip[]) =>
  clips.filter((clip) => {
    if (!sourceOf(clip, project.media)) return false
    const place = placeOf(clip, project)
    return !place || (format !== 'fcpxml' && !isUnmoved(place))
  })

/** Pictures that cover what lies under them in other programs, or have other colours there. */
function isLaidBare(clip: TimelineClip, { media }: InterchangeProject): boolean {
  const { blendMode = 'normal', keyframes, effectInstances, bezierMasks, trackMatteType, props = {} } = clip
  const mask = props.mask as { enabled?: boolean } | undefined
  return Boolean(
    blendMode !== 'normal' ||
      (props.opacity ?? 100) !== 100 ||
      keyframes?.opacity?.length ||
      [effectInstances, mediumOf(clip, media)?.masterClipEffects].flat().some((effect) => effect?.enabled) ||
      hasColorAdjustments(clip) ||
      mask?.enabled ||
      bezierMasks?.length ||
      trackMatteType,
  )
}

/** Only this editor draws them. */
const DRAWN_HERE = new Set<string>(['shape', 'solid', 'graphic', 'effect', '3dModel'])

/** Sounds that are louder or lower in other programs than in the film, or lack what was made of them. */
const misheard = (format: string, project: InterchangeProject, clips: readonly TimelineClip[]) =>
  clips.filter((clip) => {
    const { gain, pan, fadeIn, fadeOut, isWhole } = levelOf(clip, project)
    const hasEffects = Object.values(clip.audio?.effects ?? {}).some((effect) => effect?.enabled)
    if (!isWhole || hasEffects || clip.props?.enhancedAudioSrc) return true
    if (format === 'omf') return false
    return pan !== 0 || (format !== 'fcpxml' && (gain !== 1 || fadeIn + fadeOut > 0))
  })

/** What other programs will miss of a project, in the user's words. */
export function documentGaps(format: string, project: InterchangeProject): string[] {
  const { tracks } = project
  const pictures = pictureTracks(tracks)
  const written = format === 'edl' ? pictures.slice(0, 1) : pictures
  const left = pictures.filter((track) => !written.includes(track) && shownClips(track).length > 0)
  const nested = written.flatMap(shownClips).filter(({ type }) => type === 'precomp')
  const sounds = heardTracks(project)
  const heard = sounds.flatMap(({ clips }) => clips)
  const paced = PICTURED.has(format) ? [...written.flatMap(shownClips), ...heard].filter(hasDrawnPace) : []
  const cuts = cutInstead(format, project, PICTURED.has(format) ? written : [])
  const paceless = format === 'omf' ? heard.filter((clip) => rateOf(clip) !== 1 || hasDrawnPace(clip)) : []
  const seen = PICTURED.has(format) ? written.flatMap(shownClips) : []
  const shown = misplaced(format, project, seen)
  const dimmed = written.filter(({ gauge = 100 }) => gauge !== 100).flatMap(({ clips }) => clips)
  const bare = seen.filter(
    (clip) => sourceOf(clip, project.media) && (dimmed.includes(clip) || isLaidBare(clip, project)),
  )
  const looks = PICTURED.has(format) ? tracks.filter((track) => holdsLooks(track) && !track.hidden) : []
  const drawn = [...seen, ...looks.flatMap(shownClips)].filter(({ type }) => DRAWN_HERE.has(type))
  const titles = seen.filter(({ type }) => type === 'text')
  const loud = format === 'adm' ? [] : misheard(format, project, heard)
  const tones = format === 'adm' ? [] : heard.filter(({ isToneGenerator }) => isToneGenerator)
  const unheard = format === 'edl' ? sounds.slice(MOST_SOUNDS) : []
  const played = new Set([...written.flatMap(shownClips), ...heard].map(({ mediaId }) => mediaId))
  const lost = project.media.flatMap((one) => (played.has(one.id) && hasLostFile(one) ? one.name : []))
  const gaps: [what: string, names: readonly string[]][] = [
    ['Dateien fehlen. Verknüpfe sie und exportiere noch einmal, sonst stimmen ihre Zeiten nicht', lost],
    ['Eine EDL-Liste hat nur eine Bildspur. Es fehlen', left.map(({ name }) => name)],
    ['Eine EDL-Liste hat nur vier Tonspuren. Es fehlen', unheard.map(({ name }) => name)],
    ['Tempoverläufe fehlen in der Datei, dort laufen gleichmäßig', paced.map(clipName)],
    ['Übergänge fehlen in der Datei, dort stehen Schnitte vor', cuts.begin],
    ['Ausblenden fehlt in der Datei, dort endet mit einem Schnitt', cuts.end],
    ['Größe, Platz oder Bewegung fehlen in der Datei bei', shown.map(clipName)],
    ['Deckkraft, Mischmodus, Masken, Farben oder Effekte fehlen in der Datei bei', bare.map(clipName)],
    [
      'Formen, Farbflächen, Grafiken und Overlays fehlen in anderen Programmen',
      drawn.map((clip) => clipName(clip) || CLIP_KINDS[clip.type].name),
    ],
    ['Titel haben in anderen Programmen nicht ihren Platz und ihr Aussehen', titles.map(clipName)],
    ['Erzeugte Töne fehlen in anderen Programmen', tones.map(clipName)],
    ['Lautstärke, Balance, Tonblenden oder Klangeffekte fehlen in der Datei bei', loud.map(clipName)],
    ['Die Datei kennt kein Tempo, dort laufen im eigenen', paceless.map(clipName)],
    ['Was in Kompositionen liegt, fehlt in der Datei', nested.map(clipName)],
  ]
  return gaps.flatMap(([what, names]) =>
    names.length > 0 ? `${what}: ${firstOf([...new Set(names)])}.` : [],
  )
}
