/*
 * Joins the effect families into one ordered list and derives from it what is looked up elsewhere:
 * thumbnails, the types of ids and parameters, an index by id, the parameters that refer to clips,
 * and the search. All but the search results is worked out once, when the module loads, so a clash
 * of names stops the load instead of showing up later. Inner effects are in the index alone: they
 * can be looked up by id, but lists and searches don't offer them.
 */
import { searchable } from '@/common/basics'
import type { Course } from '@/common/easing'
import type { EffectInstance, Point } from '@/common/project'
import { adjustmentEffects } from './families/adjustments'
import { basicColorEffects } from './families/basicColor'
import { bendEffects } from './families/bends'
import { blurEffects } from './families/blur'
import { colorEffects } from './families/color'
import { colorCorrectionEffects } from './families/colorCorrection'
import { colorKeyEffects } from './families/colorKeys'
import { expressionControls } from './families/controls'
import { depthEffects } from './families/depth'
import { displaceEffects } from './families/displace'
import { distortEffects } from './families/distort'
import { drawnLookEffects } from './families/drawnLooks'
import { emitterEffects } from './families/emitters'
import { filmLookEffects } from './families/filmLooks'
import { flareEffects } from './families/flares'
import { glitchEffects } from './families/glitch'
import { gradingEffects } from './families/grading'
import { lightAndParticleEffects } from './families/lightAndParticles'
import { markEffects } from './families/marks'
import { matteEffects } from './families/matte'
import { matteKeyEffects } from './families/mattes'
import { natureEffects } from './families/nature'
import { noiseReductionEffects } from './families/noiseReduction'
import { paintedLookEffects } from './families/paintedLooks'
import { panoramaEffects } from './families/panorama'
import { patternEffects } from './families/patterns'
import { shapeEffects } from './families/shapes'
import { shapeWipeEffects } from './families/shapeWipes'
import { sharpnessEffects } from './families/sharpness'
import { smearEffects } from './families/smears'
import { strokeEffects } from './families/strokes'
import { timeEffects } from './families/time'
import { timeStepEffects } from './families/timeSteps'
import { toningEffects } from './families/toning'
import { warpEffects } from './families/warp'
import { waveEffects } from './families/waves'
import { wipeEffects } from './families/wipes'
import { INNER_EFFECTS } from './inner'
import { builtInEffectPresets } from './presets'
import { SEARCH_WORDS } from './searchWords'
import type { EffectDefinition, EffectParameter } from './types'

/**
 * Left without a type annotation on purpose of the types below: CatalogId and ParamsOf read ids
 * and parameters from what is inferred here, and EffectDefinition[] would widen them.
 */
const EFFECTS = [
  ...basicColorEffects,
  ...adjustmentEffects,
  ...gradingEffects,
  ...colorKeyEffects,
  ...sharpnessEffects,
  ...filmLookEffects,
  ...glitchEffects,
  ...drawnLookEffects,
  ...bendEffects,
  ...colorCorrectionEffects,
  ...patternEffects,
  ...wipeEffects,
  ...timeEffects,
  ...matteEffects,
  ...waveEffects,
  ...colorEffects,
  ...strokeEffects,
  ...lightAndParticleEffects,
  ...distortEffects,
  ...blurEffects,
  ...warpEffects,
  ...depthEffects,
  ...toningEffects,
  ...smearEffects,
  ...timeStepEffects,
  ...shapeWipeEffects,
  ...matteKeyEffects,
  ...shapeEffects,
  ...displaceEffects,
  ...noiseReductionEffects,
  ...panoramaEffects,
  ...paintedLookEffects,
  ...markEffects,
  ...natureEffects,
  ...emitterEffects,
  ...flareEffects,
  ...expressionControls,
]

/** Lists, searches and tabs show effects in this order. */
export const EFFECT_CATALOG: readonly EffectDefinition[] = EFFECTS

export const EFFECT_THUMBNAILS = Object.fromEntries(EFFECTS.map(({ id, thumbnail }) => [id, thumbnail]))

/**
 * The order of the tests matters: a parameter with a past is a Course whatever its type is. One
 * that refers to clips takes one id or several, and any other takes the type of its default.
 */
type ValueOf<Parameter extends EffectParameter> = Parameter extends { hasPast: true }
  ? Course
  : Parameter extends { type: 'clip-reference' }
    ? string | readonly string[]
    : Parameter['default']

/**
 * Ids of inner effects are not part of this, although getEffectDefinition finds them.
 */
export type CatalogId = (typeof EFFECTS)[number]['id']

/** What the effect of this id is drawn with. */
export type ParamsOf<Id extends CatalogId> = {
  /**
   * Extract picks the one effect with this id; each of its parameters then becomes a key under its
   * own name, so every value keeps its own type.
   */
  [Parameter in Extract<
    (typeof EFFECTS)[number],
    { id: Id }
  >['parameters'][number] as Parameter['name']]: ValueOf<Parameter>
}

/** Projects store effect and parameter names, so a second use of one would change what a saved clip shows. */
export function indexEffects(catalog: readonly EffectDefinition[]): Map<string, EffectDefinition> {
  const byId = new Map<string, EffectDefinition>()
  for (const effect of catalog) {
    // Without this check, Map.set would quietly let the later effect take the place of the earlier
    // one.
    if (byId.has(effect.id)) throw new Error(`Effect "${effect.id}" is defined twice`)
    // A set drops repeats: the names a, b, a leave 2 entries for 3 parameters, and the smaller
    // size gives the repeat away.
    const names = new Set(effect.parameters.map((parameter) => parameter.name))
    if (names.size < effect.parameters.length) {
      throw new Error(`Effect "${effect.id}" has two parameters of one name`)
    }
    byId.set(effect.id, effect)
  }
  return byId
}

/**
 * Both lists go through one check, so an inner effect can't take the id of a listed one either.
 */
const effectsById = indexEffects([...EFFECT_CATALOG, ...INNER_EFFECTS])

/**
 * Gives undefined for an id that neither list has, which callers have to reckon with.
 */
export const getEffectDefinition = (id: string): EffectDefinition | undefined => effectsById.get(id)

export const HIDDEN_PARAM_TYPES: ReadonlySet<string> = new Set(['button', 'hidden'])

/** With the parameters that count for this use: a stroke that was drawn by hand goes where that went. */
export function definitionOfUse({ effectId, params }: EffectInstance): EffectDefinition | undefined {
  const definition = getEffectDefinition(effectId)
  // Older projects have effects without values.
  const { pathPoints } = (params ?? {}) as { pathPoints?: readonly Point[] }
  // Without a drawn path, or with an empty one, the shared definition itself is returned.
  if (!definition || !pathPoints?.length) return definition
  // A copy, as the catalogue's own entry serves every other use of the effect. It is a new object
  // at each call, so comparing two results by identity tells nothing.
  return { ...definition, parameters: definition.parameters.filter(({ type }) => type !== 'point') }
}

/**
 * Listed effects without such a parameter have an empty list here; inner effects have no entry,
 * and clipParametersOf answers for them with an empty list as well.
 */
const clipParameters = new Map(
  EFFECT_CATALOG.map(({ id, parameters }) => [
    id,
    parameters.filter(({ type }) => type === 'clip-reference').map(({ name }) => name),
  ]),
)

/** The parameters that name another clip, whose picture the effect looks at. */
export const clipParametersOf = (id: string): readonly string[] => clipParameters.get(id) ?? []

export function searchEffects(query: string): readonly EffectDefinition[] {
  const wanted = searchable(query.trim())
  // Compares the whole query with the start of the name, not word by word.
  const isNamedSo = ({ displayName }: EffectDefinition) => searchable(displayName).startsWith(wanted)
  const found = EFFECT_CATALOG.filter(({ id, displayName, description, tags }) => {
    const presets = builtInEffectPresets(id).map(({ name }) => name)
    // Query and texts both go through searchable, so they are compared in the same form.
    const texts = [displayName, description, ...tags, ...presets, SEARCH_WORDS[id] ?? ''].map(searchable)
    // Within an id, letters of two words meet: "simpleChoker" is no echo.
    const isMeant = (word: string) =>
      id.toLowerCase().startsWith(word) || texts.some((text) => text.includes(word))
    // Every word has to be found, but each may be found in a different text: one in a tag, another
    // in the name of a preset. If nothing is left of the query, the split gives one empty word,
    // which matches everything, and the whole catalogue comes back.
    return wanted.split(/\s+/).every(isMeant)
  })
  // Effects whose name starts with the query come first: for a named `other` and an unnamed `one`
  // the result is 1 - 0, which puts `other` ahead. The sort is stable, so within both groups the
  // order of the catalogue stays.
  return found.toSorted((one, other) => Number(isNamedSo(other)) - Number(isNamedSo(one)))
}
