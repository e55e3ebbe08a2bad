/*
 * Adds, alters and removes effect instances on clips. The tools share one path: they resolve the
 * loose names in the call to a catalogue definition or an instance on the clip, refuse what cannot
 * work, and end in a single project action. Parameters go through paramsFor, which gathers in
 * notes what was read differently than it was written; the notes return as warnings. Under
 * executeToolCall, apply only collects the action, so state read during a run is still that from
 * before the change.
 */
import { generateId } from '@/common/basics'
import { beginningOn, createEffectInstance, takesEffect } from '@/common/editing/effects'
import {
  clipParametersOf,
  definitionOfUse,
  EFFECT_CATALOG,
  type EffectDefinition,
  getEffectDefinition,
} from '@/common/effects'
import type { EditorState, EffectInstance } from '@/common/project'
import type { AgentTool } from '../../types'
import { clipNamed, listed, refuse, withWarnings } from '../input'
import { instanceNamed } from './instance'
import { coerceEffectParams, plain } from './params'

/**
 * Caps the hint, since a short text such as "b" can be part of many ids.
 */
const MOST_SUGGESTIONS = 8

/** It evens out what was measured; by itself it changes nothing. */
const STABILIZER = 'warpStabilizer'
const NOT_MEASURED =
  'Zum Stabilisieren muss das Video erst analysiert werden, und das geht nur von Hand: Eigenschaften › Video › Qualität › Stabilisierung › Video analysieren'

/**
 * Tries the exact id first, then compares id and display name without case, spaces or punctuation:
 * "Warp Stabilizer" and "warpStabilizer" both become "warpstabilizer". Only when both fail does
 * the refusal go out, with the ids that contain the given text as a whole.
 */
function effectNamed(effectId: string) {
  const text = String(effectId).toLowerCase()
  const alike = EFFECT_CATALOG.filter(({ id }) => id.toLowerCase().includes(text)).slice(0, MOST_SUGGESTIONS)
  const hint = alike.length > 0 ? ` — did you mean ${listed(alike.map(({ id }) => id))}?` : '.'
  return (
    getEffectDefinition(effectId) ??
    EFFECT_CATALOG.find(({ id, displayName }) => [id, displayName].map(plain).includes(plain(effectId))) ??
    refuse(`unknown effect_id "${effectId}"${hint} Call list_effects for the ids.`)
  )
}

/** What a call sets of an effect; clips that it names are there. */
function paramsFor(definition: EffectDefinition, state: EditorState, given: unknown, notes: string[]) {
  // Coercion has to come first: it turns the names in the call into the catalogue's own, and
  // clipParametersOf is looked up by those. A clip parameter that is absent or empty is passed
  // over, so it can stay unset.
  const params = coerceEffectParams(definition, given, notes)
  for (const name of clipParametersOf(definition.id)) if (params[name]) clipNamed(state, String(params[name]))
  return params
}

const applyEffect: AgentTool = {
  name: 'apply_effect',
  description:
    'Put an effect on the picture of a clip, on all of it. Ids, parameters and ranges come from list_effects; parameters not given keep their defaults. A center of 0.5 (or 50) is the middle of the clip itself, wherever that stands. One that the clip has is made stronger or weaker by update_effect.',
  input: { clip_id: { type: 'string' }, effect_id: { type: 'string' }, params: { type: 'object' } },
  required: ['clip_id', 'effect_id'],
  changes: true,
  run(project, { clip_id: clipId, effect_id: effectId, params: given }) {
    const definition = effectNamed(effectId)
    // Refused before the clip is even looked up, as no choice of clip or parameters would help.
    if (definition.id === STABILIZER) refuse(NOT_MEASURED)
    const state = project.state()
    const { clip } = clipNamed(state, clipId)
    if (!takesEffect(clip, definition))
      refuse(
        `${definition.id} has no effect on clip ${clipId}, a ${clip.captionData ? 'caption' : `${clip.type} clip`}`,
      )
    const notes: string[] = []
    // Holds only what the call gave, not the defaults. The referenceLayer check below relies on
    // that: it asks whether the caller named a clip.
    const begun = paramsFor(definition, state, given, notes)
    if (definition.id === 'stroke-reveal' && !clip.bezierMasks?.length)
      refuse(`clip ${clipId} has no mask to draw along — write-on draws a line of its own`)
    if (definition.id === 'differenceMatte' && !begun.referenceLayer)
      refuse('name the clip that shows the scene while it is empty as referenceLayer')
    // Taken from the clip as it was before this call, so the new instance is not among them. A
    // second instance is allowed and only noted, with the ids needed to go back to the first.
    const same = (clip.effectInstances ?? []).filter((one) => one.effectId === definition.id)
    if (same.length > 0)
      notes.push(
        `it had this effect before, and both add up now: to change that one take this away again, then call update_effect with ${listed(same.map((one) => one.instanceId))}`,
      )
    // The order of the spreads decides: values from beginningOn come first and the call's own
    // replace them. The id is set last, so it wins over one that createEffectInstance may have put
    // there, and it carries the effect's id as a prefix.
    const effectInstance: EffectInstance = {
      ...createEffectInstance(definition, { ...beginningOn(clip, definition.id, state), ...begun })!,
      instanceId: generateId(`fx_${definition.id}`),
    }
    project.apply([{ type: 'ADD_EFFECT_INSTANCE', payload: { clipId, effectInstance } }])
    const { instanceId, params } = effectInstance
    // Looks at the finished parameters, defaults included, so it also speaks up when the call gave
    // none and the defaults are all 0. One value that is not the number 0, even false or a text,
    // keeps it silent.
    if (Object.values(params).every((value) => value === 0))
      notes.push('the picture is as before: at 0 it changes nothing — say how much by update_effect')
    return { clipId, instance_id: instanceId, effect_id: effectId, params, ...withWarnings(notes) }
  },
}

const updateEffect: AgentTool = {
  name: 'update_effect',
  description:
    'Change parameters of an effect on a clip, or switch it on or off. instance_id comes from effectInstances in list_state; only the parameters given change.',
  input: {
    clip_id: { type: 'string' },
    instance_id: { type: 'string' },
    params: { type: 'object' },
    enabled: { type: 'boolean' },
  },
  required: ['clip_id', 'instance_id'],
  changes: true,
  run(project, { clip_id: clipId, instance_id: wanted, params: given, enabled }) {
    const { instance } = instanceNamed(project, clipId, wanted)
    const { instanceId } = instance
    const notes: string[] = []
    // An instance may have no definition. Its parameters are then passed on as given, without
    // renaming, coercion or range checks.
    const definition = definitionOfUse(instance)
    const all = definition ? paramsFor(definition, project.state(), given, notes) : { ...given }
    // A parameter with keyframes is left out of the update and explained in a note instead. With
    // amount keyed 0 at 0s and 40 at 2s, a call for amount 50 and blur 3 sets blur only, and the
    // note lists both amount keyframes.
    const keysOf = (name: string) => instance.keyframes?.[name] ?? []
    const params = Object.fromEntries(Object.entries(all).filter(([name]) => keysOf(name).length === 0))
    for (const name of Object.keys(all).filter((one) => keysOf(one).length > 0))
      notes.push(
        `${name} moves over time: ${listed(keysOf(name).map(({ time, value }) => `${JSON.stringify(value)} at ${time}s`))} — keyframe_effect gives each of them another value`,
      )
    // Carries only the keys that really change. The typeof test lets enabled: false through, which
    // a plain truth test would drop.
    const updates = {
      ...(Object.keys(params).length > 0 && { params }),
      ...(typeof enabled === 'boolean' && { enabled }),
    }
    // A refusal returns nothing but its message, so the notes are joined into it. Otherwise a call
    // that named only keyframed parameters would not learn why nothing happened.
    if (Object.keys(updates).length === 0)
      refuse(notes.join('; ') || 'nothing to change — give params or enabled')
    project.apply([{ type: 'UPDATE_EFFECT_INSTANCE', payload: { clipId, instanceId, updates } }])
    return { clipId, instance_id: instanceId, ...updates, ...withWarnings(notes) }
  },
}

const removeEffect: AgentTool = {
  name: 'remove_effect',
  description: 'Take an effect off a clip. instance_id comes from effectInstances in list_state.',
  input: { clip_id: { type: 'string' }, instance_id: { type: 'string' } },
  required: ['clip_id', 'instance_id'],
  changes: true,
  run(project, { clip_id: clipId, instance_id: wanted }) {
    // The id is taken from the instance found, not from the call: instanceNamed also accepts an
    // effect id when the clip has just one of that kind, and the action needs the instance's own
    // id.
    const { instanceId } = instanceNamed(project, clipId, wanted).instance
    project.apply([{ type: 'REMOVE_EFFECT_INSTANCE', payload: { clipId, instanceId } }])
    return { clipId, instance_id: instanceId }
  },
}

export const effectChanges = [applyEffect, updateEffect, removeEffect]
