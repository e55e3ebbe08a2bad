import { keyRefsOf } from '@/common/graphics'
import { EasePresetPicker } from '@/ui/editor/curves'
import { choicesOf, Icon, IconButton, SegmentedControl, SmallButton } from '@/ui/shell/kit'
import { editKey, KeyframeGlyph } from '../../properties'
import { graphicViewStore } from '../../view'
import type { GraphView } from '../model/plane'
import { presetEases } from '../model/presets'
import type { GraphDesk } from './GraphDesk'

const MODES = choicesOf({ value: 'Wert', speed: 'Geschwindigkeit' })

const ACTIONS: readonly { title: string; id: string; params?: object; icon: React.ReactNode }[] = [
  {
    title: 'Sanft beschleunigen (F9)',
    id: 'keys.easyEase',
    params: { side: 'both' },
    icon: <KeyframeGlyph kind="bezier" size={13} />,
  },
  {
    title: 'Eingang sanft (Umschalt+F9)',
    id: 'keys.easyEase',
    params: { side: 'in' },
    icon: <Icon name="last_page" size={16} />,
  },
  {
    title: 'Ausgang sanft (Strg+Umschalt+F9)',
    id: 'keys.easyEase',
    params: { side: 'out' },
    icon: <Icon name="first_page" size={16} />,
  },
  {
    title: 'Linear',
    id: 'keys.setInterp',
    params: { in: 'linear', out: 'linear' },
    icon: <KeyframeGlyph kind="linear" size={13} />,
  },
  {
    title: 'Halten',
    id: 'keys.setInterp',
    params: { in: 'hold', out: 'hold' },
    icon: <KeyframeGlyph kind="hold" size={13} />,
  },
  { title: 'Keyframes löschen (Entf)', id: 'keys.delete', icon: <Icon name="delete" size={16} /> },
]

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
      {ACTIONS.map(({ title, id, params, icon }) => {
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
