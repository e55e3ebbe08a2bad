/*
 * What can change a picture is gathered as subjects, each with a few shots that say which clip
 * properties to set and when to look. Sliders, looks and transitions are listed once on loading;
 * effects are worked out on request, because the number of their shots depends on how they were
 * asked for. `subjectsOf` picks from all four and is put on the global object for scripts that
 * drive the page. The page itself is the ordinary preview.
 */
import { COLOR_LOOKS } from '@/common/editing/effects'
import {
  EFFECT_CATALOG,
  type EffectDefinition,
  LUT_LOOK_FILTERS,
  type SliderParameter,
} from '@/common/effects'
import type { TimelineClip } from '@/common/project'
import { ADJUST_SECTIONS } from '@/ui/editor/colour/sections/AdjustSections'
import PreviewPage from '@/ui/editor/preview/preview.dev'
import { OVERLAY_EFFECTS } from '@/ui/render/overlays'
import { newTransition, TRANSITION_CATALOGUE } from '@/ui/render/transitions'
import { farEnd, instanceOf } from './instances'

/** What is done to a photo: to its clip, to one after it, or by a clip over both. */
interface Shot {
  label: string
  clip?: Partial<TimelineClip>
  next?: Partial<TimelineClip>
  over?: Partial<TimelineClip>
  /** Of the four seconds that the first clip lasts. */
  time?: number
}

/** One thing that changes pictures. */
interface Subject {
  /**
   * These words can also be given to `subjectsOf`, so a change here changes what callers must ask
   * for.
   */
  kind: 'Regler' | 'Effekt' | 'Look' | 'Übergang'
  /**
   * Not unique in a result: an effect shown by each of its sliders yields several subjects with
   * the same id.
   */
  id: string
  name: string
  shots: Shot[]
}

/**
 * Zeros are dropped, as they would show the unchanged photo. A slider from -100 gives -100, -50,
 * 50 and 100; one from 0 gives just 50 and 100.
 */
const sliders: Subject[] = ADJUST_SECTIONS.flatMap(({ group, title, rows }) =>
  rows.map(({ key, label, min = -100 }) => ({
    kind: 'Regler',
    id: key,
    name: `${title} › ${label}`,
    shots: [min, min / 2, 50, 100].filter(Boolean).map((value) => ({
      label: String(value),
      clip: { props: { simpleColor: { adjust: { [group]: { [key]: value } } } } },
    })),
  })),
)

const isSlider = (parameter: { type: string }): parameter is SliderParameter => parameter.type === 'slider'

function effectShots(definition: EffectDefinition, slider?: SliderParameter): Shot[] {
  const shot = (label: string, changes = {}) => {
    const instance = instanceOf(definition)
    return {
      label,
      clip: { effectInstances: [{ ...instance, params: { ...instance.params, ...changes } }] },
    }
  }
  if (!slider) return [shot('Standard')]
  const { default: value, min, max, name, displayName } = slider
  const end = farEnd(slider)
  // Half way to the far end, the far end, then the other end, without any that equals the default.
  // From 0 in -100 to 100 that makes 50, 100 and -100; from 0 in 0 to 1 it makes 0.5 and 1.
  const moved = [(value + end) / 2, end, min + max - end]
    .filter((next) => next !== value)
    .map((next) => shot(`${displayName} ${+next.toFixed(2)}`, { [name]: next }))
  return [shot('Standard'), ...moved]
}

/** By its first slider, or by each of them. */
const effectSubjects = (definition: EffectDefinition, isWhole: boolean): Subject[] => {
  const sliders = definition.parameters.filter(isSlider)
  const { id, displayName: name } = definition
  // Without sliders the list holds a single undefined, so the effect still gets one subject with
  // its standard shot.
  return (isWhole && sliders.length ? sliders : [sliders[0]]).map((slider) => ({
    kind: 'Effekt',
    id,
    name,
    shots: effectShots(definition, slider),
  }))
}

/**
 * The kind is added to all three groups at the end. The overlay clip lasts from 1 to 2, so the
 * time 1.5 is labelled 50 %.
 */
const looks: Subject[] = [
  ...COLOR_LOOKS.map(({ id, label: name, adjust, wheels }) => ({
    id,
    name,
    shots: [
      {
        label: 'ganz',
        clip: {
          props: { simpleColor: { adjust } },
          effectInstances: wheels && [
            instanceOf(EFFECT_CATALOG.find(({ id }) => id === 'liftGammaGain')!, wheels),
          ],
        },
      },
    ],
  })),
  ...Object.keys(LUT_LOOK_FILTERS).map((name) => ({
    id: name,
    name,
    shots: [0.5, 1].map((intensity) => ({
      label: `${100 * intensity} %`,
      clip: { props: { simpleColor: { lut: { name, intensity } } } },
    })),
  })),
  ...OVERLAY_EFFECTS.map(({ id, name }) => ({
    id,
    name,
    shots: [1.1, 1.5, 1.8].map((time) => ({
      label: `${Math.round((time - 1) * 100)} %`,
      over: { type: 'effect' as const, effectId: id, start: 1, duration: 1 },
      time,
    })),
  })),
].map((look) => ({ kind: 'Look', ...look }))

/**
 * Both clips get the same transition, one at its end and one at its start. Labels count from 3 to
 * 5 with the cut at 4 as 50 %, so 3.3 is 15 % and 4.5 is 75 %.
 */
const transitions: Subject[] = TRANSITION_CATALOGUE.map((entry) => {
  const transition = { ...newTransition(entry), duration: 1 }
  return {
    kind: 'Übergang',
    id: entry.id,
    name: entry.nameDe,
    shots: [3.3, 3.9, 4.5].map((time) => ({
      label: `${Math.round((time - 3) * 50)} %`,
      clip: { transitionOut: transition },
      next: { transitionIn: transition },
      time,
    })),
  }
})

/** By their ids, the beginnings of these with a star, effects' "@category", or kinds; all without a word. */
function subjectsOf(words: readonly string[]): Subject[] {
  const matches = ({ kind, id }: { kind: string; id: string }) =>
    !words.length ||
    words.some((word) =>
      word.endsWith('*') ? id.startsWith(word.slice(0, -1)) : word === id || word === kind,
    )
  // Virtual effects stay out even when named by id.
  const effects = EFFECT_CATALOG.filter(
    ({ id, category, isVirtual }) =>
      !isVirtual && (matches({ kind: 'Effekt', id }) || words.includes(`@${category}`)),
  )
  // The order is fixed, whatever the order of the words. An effect named by its full id is shown
  // by every slider; one found by kind, star or category by its first alone.
  return [
    ...sliders.filter(matches),
    ...effects.flatMap((definition) => effectSubjects(definition, words.includes(definition.id))),
    ...looks.filter(matches),
    ...transitions.filter(matches),
  ]
}

Object.assign(globalThis, { subjectsOf })

/** The preview, which `bench/effect-sheet.mjs` has draw all that changes a picture. */
export default PreviewPage
