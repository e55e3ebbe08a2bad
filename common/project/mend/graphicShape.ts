/*
 * Checks a saved graphic from its smallest values upwards: numbers and paths make keyframe values,
 * keyframes make leaves, leaves and groups make a layer's root, layers make a comp, and comps make
 * the document. A shape handed straight to whole or listOf has to stand above that call, since it
 * is read while the module loads. Sound parts come back as the same objects, so an undamaged
 * graphic isn't copied.
 */
import { isRecord } from '@/common/basics'
import {
  anyRecord,
  listOf,
  listOrNothing,
  number,
  orElse,
  orNothing,
  record,
  type Shape,
  text,
  whole,
} from './shape'

const numbers = listOf(number)

/**
 * Entries that are no numbers are gone before the length is checked: [1, 'x'] becomes [1] and is
 * refused, while ['x', 1, 2] passes as [1, 2].
 */
const pair: Shape = (value, report) => {
  const sound = numbers(value, report) as number[] | undefined
  return sound && sound.length >= 2 ? sound : undefined
}

const pairs = listOf(pair)
const path = whole({ vertices: pairs, inTangents: pairs, outTangents: pairs })

/** A number, a text, several numbers or a path. */
const value: Shape = (given, report) => {
  // A text stays a text here, so '12' isn't turned into a number.
  if (typeof given === 'string' || Number.isFinite(given)) return given
  return (Array.isArray(given) ? numbers : path)(given, report)
}

const ease = orElse(whole({ speed: number, influence: number }), {
  speed: 0,
  influence: 100 / 3,
})
const interpolation = orElse(text, 'linear')

const key = whole(
  {
    id: text,
    t: number,
    v: value,
    inInterp: interpolation,
    outInterp: interpolation,
    easeIn: ease,
    easeOut: ease,
  },
  {
    spatial: whole({ inTangent: numbers, outTangent: numbers }),
  },
)

const named = { uid: text, matchName: text, name: orElse(text, '') }

const leaf = whole(
  { ...named, value, keys: listOrNothing(listOf(key)), dims: orElse(number, 1) },
  { expression: anyRecord },
)

/**
 * Reads group only when called, which lets groups hold groups though group is defined further
 * down; handing it over directly would fail at load.
 */
const property: Shape = (entry, report) =>
  (isRecord(entry) && 'children' in entry ? group : leaf)(entry, report)

const group = whole({ ...named, children: listOf(property) })

const SWITCHES = { visible: true, solo: false, locked: false, shy: false, fx: true }

const layer = whole(
  {
    id: text,
    name: orElse(text, 'Ebene'),
    kind: text,
    inPoint: number,
    outPoint: number,
    startTime: orElse(number, 0),
    switches: orElse(anyRecord, SWITCHES),
    blendMode: orElse(text, 'normal'),
    root: group,
    label: orElse(number, 0),
  },
  {
    stretch: number,
    trackMatte: orNothing(whole({ layerId: text, mode: text })),
    parentId: orNothing(text),
    source: anyRecord,
  },
)

const comp = whole(
  {
    width: number,
    height: number,
    fps: orElse(whole({ num: number, den: number }), { num: 30, den: 1 }),
    duration: number,
    background: orElse(text, 'transparent'),
    workArea: orElse(pair, [0, 0]),
    layers: listOrNothing(listOf(layer, 'Ebene')),
  },
  {
    motionBlur: anyRecord,
  },
)

const document = whole({
  settings: orElse(record({ activeCompId: orNothing(text) }), { activeCompId: null }),
  items: listOf(whole({ id: text, name: orElse(text, 'Komposition'), kind: text, comp }), 'Komposition'),
})

/** A graphic, with everything that is read of it without a further look. One that can't be read is a loss. */
export const graphicShape: Shape = (saved, report) => {
  const sound = document(saved, report)
  // Null, a missing graphic and {} hold nothing, so they count as no loss.
  if (sound === undefined && Object.keys(saved ?? {}).length > 0) {
    report.losses.Grafik = (report.losses.Grafik ?? 0) + 1
    report.isWhole = false
  }
  return sound
}
