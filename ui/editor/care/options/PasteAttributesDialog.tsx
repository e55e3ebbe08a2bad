/*
 * Lets one pick which attributes of the copied clip are pasted, and pastes them in one edit. Audio
 * is looked for in the copied sounds, the other attributes in the first clip of the clipboard.
 * What is not found there is greyed out and cannot be ticked.
 */
import { useState } from 'react'
import { copiedSounds } from '@/common/editing'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { copiedInFormat } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { Button, DialogActions, DialogFooter, Modal, toggled } from '@/ui/shell/kit'
import { PASTE_ATTRIBUTES, type PasteAttribute } from './rules'

export function PasteAttributesDialog({ onClose }: DialogProps) {
  const { apply, getState } = useEditor()
  const source = useEditorSelector((state) => state.clipboard?.[0])
  const sounds = useEditorSelector(copiedSounds, shallowEqual)
  // For audio it is enough that one of the copied sounds has it. With an empty clipboard source is
  // undefined, and none of the others is offered.
  const isThere = ({ key, isIn }: PasteAttribute) =>
    key === 'audio' ? sounds.some(isIn) : source !== undefined && isIn(source)
  // Starts with all keys, even those that the copied clip lacks; they are sorted out below, so
  // this set alone does not say what gets pasted.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set(PASTE_ATTRIBUTES.map(({ key }) => key)))
  // Counts attributes that are not offered, too. After one is unticked, "Toggle All" first fills
  // the set again and only the next press empties it.
  const isAll = chosen.size === PASTE_ATTRIBUTES.length
  // Uses the same test as the checkboxes, so a box that is shown empty is not pasted even if its
  // key is in the set.
  const ticked = PASTE_ATTRIBUTES.filter((attribute) => chosen.has(attribute.key) && isThere(attribute))
  const paste = () => {
    const attributes = Object.fromEntries(ticked.map(({ key }) => [key, true]))
    const pasted = { type: 'PASTE_ATTRIBUTES', payload: { attributes } } as const
    // The actions from copiedInFormat stand before the paste, which therefore builds on what they
    // leave, and one label covers them all.
    apply([...copiedInFormat(getState()), pasted], { label: 'Attribute einfügen' })
    onClose()
  }
  return (
    <Modal
      title="Attribute einfügen"
      onClose={onClose}
      footer={
        <DialogFooter justify="between">
          <Button
            variant="ghost"
            onClick={() => setChosen(new Set(isAll ? [] : PASTE_ATTRIBUTES.map(({ key }) => key)))}
          >
            Toggle All
          </Button>
          <DialogActions
            confirmLabel="Paste"
            confirmDisabled={!ticked.length}
            onCancel={onClose}
            onConfirm={paste}
          />
        </DialogFooter>
      }
    >
      <p className="mb-2 text-[13px] text-muted">
        {PASTE_ATTRIBUTES.some(isThere)
          ? 'Wähle, welche Attribute aus dem kopierten Clip eingefügt werden.'
          : 'An dem kopierten Clip ist nichts verändert, was sich einfügen ließe.'}
      </p>
      {PASTE_ATTRIBUTES.map((attribute) => {
        const { key, label, description } = attribute
        const isOffered = isThere(attribute)
        return (
          <label
            key={key}
            className={`flex items-center gap-3 py-1.5 text-[13px] ${isOffered ? '' : 'opacity-40'}`}
          >
            <input
              type="checkbox"
              disabled={!isOffered}
              checked={isOffered && chosen.has(key)}
              onChange={() => setChosen((keys) => toggled(keys, key))}
            />
            <span>
              {label}
              <span className="block text-muted text-xs">{description}</span>
            </span>
          </label>
        )
      })}
    </Modal>
  )
}
