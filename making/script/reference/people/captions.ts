/*
 * Builds a list of people from shot captions alone. Each caption is cut into phrases such as "a
 * young man wearing a coat"; equal phrases, without their clothes, are taken for one person across
 * shots. The looks are gathered from all those shots, while the picture comes from a shot whose
 * caption names a single phrase, so that its box is not mistaken for somebody else's.
 */
import { distinct } from '@/common/basics'
import { isFace, isPerson, type LabelledBox, ownBoxes } from '../boxes'
import { cropAround } from '../frame'
import { type Loose, listAt, numberAt, textAt } from '../read'
import type { Box, FaceView } from '../types'
import type { RawPerson } from './raw'

const NOUNS =
  'man|woman|men|women|person|boy|girl|child|children|kid|lady|gentleman|guy|king|queen|prince|princess|' +
  'soldiers|soldier|knights|knight|warrior|monk|priest|businessman|businesswoman|figure'
/**
 * A count or article, up to five words, then a noun for people. The words between may not include
 * "of", "with" or the like, so a phrase cannot run across into the next part of the sentence. The
 * clothes are optional and end at a full stop, semicolon or comma.
 */
const PHRASE = new RegExp(
  `\\b(a|an|the|one|two|three|four)\\s+((?:(?!(?:of|in|on|with|and|at|wearing|holding|is|are)\\b)[\\w'-]+\\s+){0,5}?(?:${NOUNS}))\\b` +
    '(?:,?\\s(wearing|dressed in|with|holding)\\s([^.;,]{1,160}))?',
  'gi',
)
/**
 * Dropped from the key only, so "the other young man" and "a young man" are one person; the looks
 * keep the full phrase.
 */
const QUALIFIERS = /^(?:(?:other|same|first|second|third|main|left|right|older|younger)\s+)+/
const CONNECTORS =
  /\s(?:and|who|while|is|are|stand\w*|sit\w*|look\w*|walk\w*|talk\w*|speak\w*|against|behind|next to|in front of|on|at|in|near|by|under|inside)\b.*$/i
const DOES = /\s[a-z]+(?:s|ed|ing)\s(?:his|her|its|their|the|an?|to|up|down|out|into)\b.*$/i

const phrasesIn = (caption: string): { key: string; looks: string }[] =>
  [...caption.matchAll(PHRASE)].map(([, count = '', words = '', how = '', what = '']) => {
    const phrase = words.replace(/\s+/g, ' ').toLowerCase()
    // Cuts off what is no longer clothing: "a red coat and hat" ends as "a red coat", and "a cape
    // holds his sword" as "a cape".
    const attire = what.replace(CONNECTORS, '').replace(DOES, '').trim()
    const many = /^(?:two|three|four)$/i.test(count) ? `${count.toLowerCase()} ` : ''
    return {
      key: phrase.replace(QUALIFIERS, ''),
      looks: `${many}${phrase}${attire ? ` ${how.toLowerCase()} ${attire}` : ''}`,
    }
  })

/** "Person A" to "Person Z", then "Person AA". */
function letterLabel(index: number): string {
  const letter = (at: number) => String.fromCharCode(65 + at)
  // Index 25 gives Z, 26 gives AA and 27 gives AB.
  return `Person ${index < 26 ? letter(index) : letter(Math.floor(index / 26) - 1) + letter(index % 26)}`
}

/** Where the one person of a shot can be seen. */
function viewIn(shot: Loose, mediaWidth: number | null): FaceView | null {
  const [frameWidth, t] = [numberAt(shot, 'frame_w'), numberAt(shot, 'time_s')]
  const frameHeight = numberAt(shot, 'frame_h')
  if (!mediaWidth || !frameWidth || !frameHeight || t === null) return null
  // Boxes are fractions of the shot's frame. With a frame 640 wide and a film 1920 wide the scale
  // is 3, so x 0.5 becomes 960. Heights use the same scale, which presumes equal proportions.
  const scale = mediaWidth / frameWidth
  const inPixels = ({ x1, y1, x2, y2 }: LabelledBox): Box => [
    x1 * frameWidth * scale,
    y1 * frameHeight * scale,
    x2 * frameWidth * scale,
    y2 * frameHeight * scale,
  ]
  const boxes = ownBoxes(shot)
  const [faces, persons] = [boxes.filter(isFace), boxes.filter(isPerson)]
  if (faces.length === 1) {
    const face = inPixels(faces[0]!)
    return { t, box: cropAround(face), face, from: 'face box' }
  }
  // A person box serves only when no face was found; several faces, or several persons without a
  // face, give null because the right one cannot be told.
  return faces.length === 0 && persons.length === 1
    ? { t, box: inPixels(persons[0]!), from: 'person box' }
    : null
}

const areaOf = ({ box: [x1, y1, x2, y2] }: FaceView) => (x2 - x1) * (y2 - y1)

/** The people whom the captions of a film's shots speak of. */
export function peopleFromCaptions(record: Loose): RawPerson[] {
  const mediaWidth = numberAt(record, 'media.video.width', 'media.width')
  const shots = listAt(record, 'stages.scene.per_shot').map((shot, index) => ({
    shot,
    number: numberAt(shot, 'shot') ?? index + 1,
    phrases: phrasesIn(textAt(shot, 'caption')),
  }))
  const keys = [...new Set(shots.flatMap(({ phrases }) => phrases.map(({ key }) => key)))]
  // A bare noun is dropped when a fuller phrase ends in it: "man" goes if "old man" exists. The
  // space in the test keeps "woman" from counting as such a phrase.
  const own = keys.filter((key) => key.includes(' ') || !keys.some((other) => other.endsWith(` ${key}`)))
  return own.map((key, index) => {
    const inShots = shots.filter(({ phrases }) => phrases.some((phrase) => phrase.key === key))
    // The largest box comes first and becomes the view; shots without a usable box fall out.
    const views = inShots
      .filter(({ phrases }) => phrases.length === 1)
      .flatMap(({ shot }) => viewIn(shot, mediaWidth) ?? [])
      .sort((a, b) => areaOf(b) - areaOf(a))
    const looks = inShots.flatMap(({ phrases }) =>
      phrases.filter((phrase) => phrase.key === key).map((phrase) => phrase.looks),
    )
    return {
      label: letterLabel(index),
      looks: distinct(looks).join('; '),
      seen: inShots.length,
      shots: inShots.map(({ number }) => number),
      view: views[0] ?? null,
    }
  })
}
