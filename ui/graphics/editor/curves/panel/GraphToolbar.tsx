/*
 * Offers the commands for the selected keys, the switch between value and speed, the ease presets
 * and the button that fits the view. The selected ids are first resolved to key refs in the
 * current composition, and these go into each command. Mode changes are written straight to the
 * view store, while fitting is left to the panel, which knows the size and the shown curves.
 */
import type { ReactNode } from 'react'
import { keyRefsOf } from '@/common/graphics'
import { EasePresetPicker } from '@/ui/editor/curves'
import { choicesOf, Icon, IconButton, SegmentedControl, SmallButton } from '@/ui/shell/kit'
import { editKey, KeyframeGlyph } from '../../properties'
import { graphicViewStore } from '../../view'
import type { GraphView } from '../model/plane'
import { presetEases } from '../model/presets'
import type { GraphDesk } from './GraphDesk'

const MODES = choicesOf({ value: 'Wert', speed: 'Geschwindigkeit' })

const glyph = (kind: 'bezier' | 'linear' | 'hold') => <KeyframeGlyph kind={kind} size={13} />
const sign = (name: string) => <Icon name={name} size={16} />

/**
 * The params are spread into the arguments after the composition and the keys. Titles serve as
 * React keys because command names repeat, so each title has to be unique.
 */
const ACTIONS: readonly [title: string, icon: ReactNode, command: string, params?: object][] = [
  ['Sanft beschleunigen (F9)', glyph('bezier'), 'keys.easyEase', { side: 'both' }],
  ['Eingang sanft (Umschalt+F9)', sign('last_page'), 'keys.easyEase', { side: 'in' }],
  ['Ausgang sanft (Strg+Umschalt+F9)', sign('first_page'), 'keys.easyEase', { side: 'out' }],
  ['Linear', glyph('linear'), 'keys.setInterp', { in: 'linear', out: 'linear' }],
  ['Halten', glyph('hold'), 'keys.setInterp', { in: 'hold', out: 'hold' }],
  ['Keyframes löschen (Entf)', sign('delete'), 'keys.delete'],
]

/**
 * `canFit` comes from the panel and is false while no curve is shown or the area has no size.
 */
interface GraphToolbarProps {
  desk: GraphDesk
  mode: GraphView['mode']
  selectedKeyIds: readonly string[]
  canFit: boolean
  onFit: () => void
}

export function GraphToolbar({ desk, mode, selectedKeyIds, canFit, onFit }: GraphToolbarProps) {
  const { compId, run, can, getComp } = desk
  const comp = getComp()
  // Without a composition or a matching key this is empty, which disables the actions and removes
  // the preset picker. The picker may therefore rely on `comp` being there.
  const keyRefs = comp ? keyRefsOf(comp, selectedKeyIds) : []
  return (
    <div className="flex h-9 shrink-0 items-center gap-1 border-line border-b px-2">
      <SegmentedControl
        ariaLabel="Diagrammart"
        value={mode}
        options={MODES}
        className="h-7! [&_button]:flex-none [&_button]:px-2.5"
        onChange={(next) => graphicViewStore.set({ graph: { ...graphicViewStore.get().graph, mode: next } })}
      />
      <span className="mx-1 h-5 w-px bg-line" />
      {ACTIONS.map(([title, icon, id, params]) => {
        // The same arguments go to `can` and `run`, so a button is enabled for exactly what it
        // would do. An answer other than `true` disables it.
        const all = { compId, keyRefs, ...params }
        return (
          <IconButton
            key={title}
            size="xs"
            title={title}
            disabled={keyRefs.length === 0 || can(id, all) !== true}
            onClick={() => run(id, all)}
          >
            {icon}
          </IconButton>
        )
      })}
      {keyRefs.length > 0 && (
        <EasePresetPicker
          onSelect={(preset) => {
            // Made once for the whole pick, as a preset yields several commands: three
            // neighbouring keys selected on one property have two segments between them and thus
            // four changes. Sharing the key lets them be joined in the history.
            const coalesceKey = editKey('ease')
            for (const change of presetEases(comp!, keyRefs, preset))
              run('keys.setEase', { compId, ...change }, { coalesceKey })
          }}
        />
      )}
      <span className="flex-1" />
      <SmallButton variant="ghost" title="Alle Kurven zeigen" disabled={!canFit} onClick={onFit}>
        <Icon name="fit_screen" size={16} />
        Anpassen
      </SmallButton>
    </div>
  )
}
