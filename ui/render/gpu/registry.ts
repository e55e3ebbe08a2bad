/*
 * Gathers the effect definitions that the shader modules export and finds them by id; an unknown
 * id gives undefined.
 */
import * as shaderFamilies from './shaders'
import type { GlEffectDefinition } from './types'

export const glEffectDefinitions: readonly GlEffectDefinition[] = Object.values(shaderFamilies).flat()

function indexShaders(definitions: readonly GlEffectDefinition[]): Map<string, GlEffectDefinition> {
  const byId = new Map<string, GlEffectDefinition>()
  for (const definition of definitions) {
    // Thrown while the module loads, since Map.set would otherwise let the later definition
    // replace the earlier one.
    if (byId.has(definition.id)) throw new Error(`The GPU effect "${definition.id}" is registered twice`)
    byId.set(definition.id, definition)
  }
  return byId
}

const shaders = indexShaders(glEffectDefinitions)
export const getGlEffectDefinition = (id: string) => shaders.get(id)
