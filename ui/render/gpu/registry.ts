import { adjustmentShaders } from './shaders/adjustments'
import { basicColorShaders } from './shaders/basicColor'
import { bendShaders } from './shaders/bends'
import { colorKeyShaders } from './shaders/colorKeys'
import { colorSpaceShaders } from './shaders/colorSpace'
import { curveShaders } from './shaders/curves'
import { drawnLookShaders } from './shaders/drawnLooks'
import { filmLookShaders } from './shaders/filmLooks'
import { glitchShaders } from './shaders/glitch'
import { gradingShaders } from './shaders/grading'
import { matteShaders } from './shaders/mattes'
import { patternShaders } from './shaders/patterns'
import { qualifierShaders } from './shaders/qualifiers'
import { sharpnessShaders } from './shaders/sharpness'
import { toneShaders } from './shaders/tones'
import { toningShaders } from './shaders/toning'
import { wipeShaders } from './shaders/wipes'
import type { GlEffectDefinition } from './types'

/** One entry for each file in `shaders/`. */
export const glEffectDefinitions: readonly GlEffectDefinition[] = [
  ...basicColorShaders,
  ...sharpnessShaders,
  ...filmLookShaders,
  ...glitchShaders,
  ...gradingShaders,
  ...toneShaders,
  ...curveShaders,
  ...qualifierShaders,
  ...colorKeyShaders,
  ...patternShaders,
  ...wipeShaders,
  ...bendShaders,
  ...drawnLookShaders,
  ...toningShaders,
  ...matteShaders,
  ...adjustmentShaders,
  ...colorSpaceShaders,
]

function indexShaders(definitions: readonly GlEffectDefinition[]): Map<string, GlEffectDefinition> {
  const byId = new Map<string, GlEffectDefinition>()
  for (const definition of definitions) {
    if (byId.has(definition.id)) throw new Error(`The GPU effect "${definition.id}" is registered twice`)
    byId.set(definition.id, definition)
  }
  return byId
}

const shaders = indexShaders(glEffectDefinitions)
export const getGlEffectDefinition = (id: string) => shaders.get(id)
