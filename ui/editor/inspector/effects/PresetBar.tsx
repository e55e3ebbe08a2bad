/*
 * Saves the effect stack of a clip as a preset, loads or deletes a preset, and copies the stack to
 * the other selected clips. Presets come from the editor's state; here just the id of the chosen
 * one is kept, and the preset is looked up by it on each render. Saving and copying send the same
 * stack, whereas loading sends ids.
 */
import { useState } from 'react'
import { nextNumbered } from '@/common/names'
import type { EffectInstance, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { askDelete, askName } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { Icon, IconButton, SelectField, SmallButton } from '@/ui/shell/kit'
import { chosenPictures } from '../panel/AlignView'

interface EffectPresetBarProps {
  clip: TimelineClip
  effects: readonly EffectInstance[]
}

export function EffectPresetBar({ clip, effects }: EffectPresetBarProps) {
  const { apply, dispatch } = useEditor()
  const presets = useEditorSelector((state) => state.effectPresets)
  // Compared element by element, so a new array with the same clips causes no render. The current
  // clip is taken out afterwards, since it already has this stack.
  const others = useEditorSelector(chosenPictures, shallowEqual).filter(({ id }) => id !== clip.id)
  const [presetId, setPresetId] = useState('')
  /** Nothing once it was deleted. */
  const preset = presets.find(({ id }) => id === presetId)
  const isEmpty = effects.length === 0
  // The clip's masks travel with its effects, in a preset as well as in a copy. A clip without
  // masks sends an empty list.
  const stack = { effectInstances: [...effects], bezierMasks: clip.bezierMasks ?? [] }

  const save = async () => {
    const value = nextNumbered('Preset', presets)
    const name = await askName({ title: 'Preset speichern', label: 'Name des Presets', value }, presets)
    // No name means that nothing is saved.
    if (name) dispatch({ type: 'SAVE_EFFECT_PRESET', payload: { name, ...stack } })
  }
  // All clips go into a single apply call, with one action for each of them.
  const applyToOthers = () =>
    apply(others.map(({ id: clipId }) => ({ type: 'APPLY_EFFECT_STACK', payload: { clipId, ...stack } })))

  return (
    <div className="flex flex-col gap-1.5">
      <span className="font-medium text-[11px] text-muted">Presets</span>
      <div className="flex items-center gap-1">
        <div className="min-w-0 flex-1">
          <SelectField
            value={preset ? presetId : ''}
            options={[
              { value: '', label: presets.length > 0 ? 'Preset wählen…' : 'Keine Presets' },
              ...presets.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onChange={({ target }) => setPresetId(target.value)}
          />
        </div>
        <IconButton
          icon="download"
          size="xs"
          title="Preset auf diesen Clip anwenden"
          disabled={!preset}
          onClick={() => dispatch({ type: 'LOAD_EFFECT_PRESET', payload: { clipId: clip.id, presetId } })}
        />
        <IconButton
          icon="delete"
          size="xs"
          danger
          title="Preset löschen"
          disabled={!preset}
          onClick={async () => {
            // The button is disabled without a preset, so preset is set whenever this runs. After
            // deletion presetId still holds the old id; the lookup then finds nothing, the list
            // shows its placeholder and both buttons are disabled.
            if (await askDelete(`Preset „${preset!.name}“`))
              dispatch({ type: 'DELETE_EFFECT_PRESET', payload: { presetId } })
          }}
        />
      </div>
      <div className="flex flex-wrap gap-1">
        <SmallButton disabled={isEmpty} onClick={save}>
          <Icon name="bookmark_add" size={14} />
          Preset speichern
        </SmallButton>
        <SmallButton
          variant="ghost"
          title="Diesen Effektstapel auf die übrigen ausgewählten Clips kopieren"
          disabled={isEmpty || others.length === 0}
          onClick={applyToOthers}
        >
          <Icon name="content_copy" size={14} />
          Auf Auswahl ({others.length})
        </SmallButton>
      </div>
    </div>
  )
}
