import { rounded } from '@/common/basics'
import { wholeWords } from '../words/values'
import { type Loose, listAt, numberAt, numbersAt, textAt } from './read'
import { sizeClassOf } from './sizes'

const FACE = wholeWords(['face', 'head'])
const PERSON = wholeWords('person people man men woman women boy girl child lady gentleman human')

/** A thing in a picture, as parts of the frame. */
const readBox = (raw: Loose, width: number, height: number) => {
  const [x1, y1, x2, y2] = numbersAt(raw, 'bbox')
  if (x1 === undefined || y1 === undefined || x2 === undefined || y2 === undefined || y2 <= y1) return []
  return [{ x1: x1 / width, y1: y1 / height, x2: x2 / width, y2: y2 / height, label: textAt(raw, 'label') }]
}
export type LabelledBox = ReturnType<typeof readBox>[number]

/** The boxes that a shot's own picture was described with. */
export function ownBoxes(shot: Loose): LabelledBox[] {
  const [width, height] = [numberAt(shot, 'frame_w'), numberAt(shot, 'frame_h')]
  return width && height ? listAt(shot, 'objects').flatMap((raw) => readBox(raw, width, height)) : []
}

export const isFace = ({ label }: LabelledBox): boolean => FACE.test(label)
export const isPerson = (box: LabelledBox): boolean => !isFace(box) && PERSON.test(box.label)
const heightOf = ({ y1, y2 }: LabelledBox): number => y2 - y1

const FACE_SIZES = [
  [0.4, 'CU'],
  [0.2, 'MCU'],
  [0.1, 'MS'],
  [0.05, 'FS'],
  [0, 'WS'],
] as const

const word = (pattern: string) => new RegExp(`(?<!\\p{L})(?:${pattern})(?!\\p{L})`, 'iu')
const CAPTION_SIZES: readonly (readonly [RegExp, string])[] = [
  [word('extreme close-?up'), 'ECU'],
  [word('medium close-?up'), 'MCU'],
  [word('close-?up'), 'CU'],
  [word('medium shot|medium[ -]long[ -]shot|waist[ -]up'), 'MS'],
  [word('full body|full[ -]length|full shot'), 'FS'],
  [word('(?:wide|long|establishing)(?:[ -]angle)? shot|wide view|aerial|panoramic'), 'WS'],
]

const tallest = (boxes: readonly LabelledBox[]) =>
  boxes.toSorted((a, b) => heightOf(b) - heightOf(a))[0] ?? null

function sizeOf(faces: readonly LabelledBox[], persons: readonly LabelledBox[], caption: string) {
  const face = tallest(faces)
  if (face) {
    // A quotient of pixels may miss a whole part by a hair.
    const height = rounded(heightOf(face), 6)
    return { size: FACE_SIZES.find(([from]) => height >= from)![1], sizeFrom: 'face box' }
  }
  const said = CAPTION_SIZES.find(([pattern]) => pattern.test(caption))
  if (said) return { size: said[1], sizeFrom: 'caption' }
  const person = tallest(persons)
  if (person && person.y2 < 0.97)
    return { size: heightOf(person) >= 0.5 ? 'FS' : 'WS', sizeFrom: 'person box' }
  return { size: '', sizeFrom: '' }
}

/** How close a shot is, from the faces in it, its caption, or the people in it. */
export function shotSizeFromBoxes(stages: Loose, shot: Loose) {
  const own = ownBoxes(shot)
  const [start, end] = [numberAt(shot, 'start_s') ?? 0, numberAt(shot, 'end_s') ?? 0]
  const detected = listAt(stages, 'detect.per_frame').flatMap((frame) => {
    const time = numberAt(frame, 'time_s')
    return time !== null && time >= start && time < end
      ? listAt(frame, 'objects').flatMap((raw) => readBox(raw, 1, 1))
      : []
  })
  const boxes = [...own, ...detected]
  const [faces, persons] = [boxes.filter(isFace), boxes.filter(isPerson)]
  const { size, sizeFrom } = sizeOf(faces, persons, textAt(shot, 'caption'))

  const person = tallest(persons)
  // 1 when nobody fills the frame; null when it can't be told.
  let wide: number | null = null
  if (person) wide = rounded(1 - Math.min(1, heightOf(person)), 2)
  else if (own.length > 0 && !own.some(isFace)) wide = 1
  if (sizeClassOf(size) === 'close') wide = Math.min(wide ?? 1, 0.1)
  return {
    size,
    sizeFrom,
    wide,
    people: own.length > 0 ? own.filter(isPerson).length : persons.length || null,
    faces,
    persons,
  }
}

export type MeasuredSize = ReturnType<typeof shotSizeFromBoxes>
