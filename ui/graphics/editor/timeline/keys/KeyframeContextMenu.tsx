import { findLayer, findProperty, type KeyRef, keyRefsOf } from '@/common/graphics'
import { ContextMenu, type MenuEntry } from '@/ui/shell/kit'
import { graphicViewStore } from '../../view'
import { type TimelineDesk, useDesk } from '../desk'

const INTERPOLATIONS = { linear: 'Linear', bezier: 'Bezier', hold: 'Halten' }

function entriesOf({ compId, run, can, getComp }: TimelineDesk, keyRefs: readonly KeyRef[]): MenuEntry[] {
  const entry = (label: string, id: string, params: object, more: object = {}): MenuEntry => {
    const verdict = can(id, params)
    return {
      label,
      disabled: verdict !== true,
      title: verdict === true ? undefined : verdict,
      onSelect: () => run(id, params),
      ...more,
    }
  }
  const all = { compId, keyRefs }
  const comp = getComp()
  const leafOf = ({ layerId, path }: KeyRef) => {
    const layer = comp && findLayer(comp, layerId)
    return layer && findProperty(layer, path)
  }
  const first = keyRefs[0]
  const alike = keyRefs.filter(({ layerId, path }) => layerId === first?.layerId && path === first.path)
  const keyIds = alike.map(({ keyId }) => keyId)
  const isRoving =
    first !== undefined &&
    keyIds.every((id) => leafOf(first)?.keys.find((key) => key.id === id)?.roving === true)
  return [
    entry('Keyframes löschen', 'keys.delete', all, { hint: 'Entf' }),
    'divider',
    entry('Sanft beschleunigen', 'keys.easyEase', { ...all, side: 'both' }, { hint: 'F9' }),
    entry('Sanft beschleunigen · Eingang', 'keys.easyEase', { ...all, side: 'in' }),
    entry('Sanft beschleunigen · Ausgang', 'keys.easyEase', { ...all, side: 'out' }),
    'divider',
    ...Object.entries(INTERPOLATIONS).map(([interp, label]) =>
      entry(label, 'keys.setInterp', { ...all, in: interp, out: interp }),
    ),
    'divider',
    entry(
      'Zeitlich gleitend',
      'keys.setRoving',
      { compId, layerId: first?.layerId, path: first?.path, keyIds, roving: !isRoving },
      { checked: isRoving },
    ),
  ]
}

interface KeyframeContextMenuProps {
  at: { x: number; y: number }
  onClose: () => void
}

export function KeyframeContextMenu({ at, onClose }: KeyframeContextMenuProps) {
  const desk = useDesk()
  const comp = desk.getComp()
  const keyRefs = comp ? keyRefsOf(comp, graphicViewStore.get().selectedKeyIds) : []
  return (
    <ContextMenu at={at} label="Keyframe" width={224} entries={entriesOf(desk, keyRefs)} onClose={onClose} />
  )
}
