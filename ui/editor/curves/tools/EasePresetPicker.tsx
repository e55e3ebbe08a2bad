/*
 * Offers ease curves in a popover and hands the chosen one to `onSelect`. The built-in curves are
 * fixed, while people's own live in storage and are copied into state by `reload`. Nothing watches
 * the storage, so saving and deleting each write first and reload afterwards. The category only
 * filters the joined list, and each entry draws its curve as a small picture.
 */
import { useState } from 'react'
import { hundredths } from '@/common/basics'
import type { BezierHandles } from '@/common/project'
import { askDelete, askName } from '@/ui/editor/kit'
import {
  CategoryTabs,
  IconButton,
  PlainButton,
  PopoverSurface,
  SmallButton,
  usePopover,
} from '@/ui/shell/kit'
import {
  deleteCustomEasePreset,
  EASE_PRESET_CATEGORIES,
  EASE_PRESETS,
  type EasePreset,
  loadCustomEasePresets,
  saveCustomEasePreset,
} from './easePresets'

const MARGIN = 3

/** A small picture of a curve from the lower left to the upper right; it may leave its box. */
function EasePresetThumbnail({
  outX,
  outY,
  inX,
  inY,
  size = 28,
}: Required<BezierHandles> & { size?: number }) {
  // The default size of 28 leaves 22 between the margins.
  const room = size - 2 * MARGIN
  // SVG counts y downwards, so y is taken from the lower edge: at size 28, (0, 0) becomes `3 25`
  // and (1, 1) becomes `25 3`. A y of 1.56 lands at about -9.3, above the box, and shows only
  // because the overflow is visible.
  const at = (x: number, y: number) => `${MARGIN + x * room} ${size - MARGIN - y * room}`
  return (
    <svg aria-hidden="true" width={size} height={size} className="overflow-visible rounded bg-text/3">
      <path d={`M${at(0, 0)} L${at(1, 1)}`} className="stroke-text/10" strokeWidth={0.5} />
      <path
        d={`M${at(0, 0)} C${at(outX, outY)} ${at(inX, inY)} ${at(1, 1)}`}
        className="fill-none stroke-accent"
        strokeWidth={1.5}
      />
    </svg>
  )
}

interface EasePresetPickerProps {
  onSelect: (preset: EasePreset) => void
  /**
   * Without these there is no curve to keep, and the button for saving is left out.
   */
  currentHandles?: BezierHandles
}

const ALL = 'all'
const CATEGORIES = [
  { id: ALL, label: 'Alle' },
  ...EASE_PRESET_CATEGORIES.map((name) => ({ id: name, label: name })),
]

export function EasePresetPicker({ onSelect, currentHandles }: EasePresetPickerProps) {
  const [category, setCategory] = useState(ALL)
  const [custom, setCustom] = useState<EasePreset[]>([])
  const { popover, trigger, isOpen, close } = usePopover({ estimatedHeight: 320 })
  const reload = () => setCustom(loadCustomEasePresets())
  const all = [...EASE_PRESETS, ...custom]
  const save = async () => {
    const name = await askName({ title: 'Kurve als Preset speichern', label: 'Preset name:' }, all)
    // Ends without a trace when no name came back.
    if (!name || !currentHandles) return
    // Missing handles fall back to 0, 0, 1, 1, which is the straight line; a preset needs all
    // four.
    const { outX = 0, outY = 0, inX = 1, inY = 1 } = currentHandles
    saveCustomEasePreset({ name, category: 'Custom', outX, outY, inX, inY })
    reload()
    // Opens the category in which the new preset stands, so that it is seen at once whichever tab
    // was open.
    setCategory('Custom')
  }
  const shown = all.filter((preset) => category === ALL || preset.category === category)
  return (
    <>
      <SmallButton
        {...trigger}
        variant="ghost"
        title="Ease Presets"
        className={isOpen ? 'bg-accent/15 text-accent' : undefined}
        onClick={() => {
          // Reads the storage again at each click on the button, so presets saved elsewhere in the
          // meantime are there when the popover opens.
          reload()
          trigger.onClick()
        }}
      >
        Presets
      </SmallButton>
      {isOpen && (
        <PopoverSurface popover={popover} width={260} role="dialog" label="Ease Presets" className="p-2">
          <div className="mb-2 flex items-center gap-1 text-xs">
            <span className="flex-1 font-semibold">Ease Presets</span>
            {currentHandles && (
              <SmallButton title="Aktuelle Kurve als Preset speichern" onClick={() => void save()}>
                Save
              </SmallButton>
            )}
            <IconButton icon="close" size="xs" aria-label="Schließen" onClick={close} />
          </div>
          <CategoryTabs categories={CATEGORIES} activeId={category} onSelect={setCategory} />
          <div key={category} className="mt-2 grid max-h-[230px] grid-cols-3 gap-1 overflow-y-auto">
            {shown.map((preset, index) => {
              // The index is part of the key below, which keeps entries apart even if a custom
              // preset shares its name with another.
              const { name, outX, outY, inX, inY } = preset
              return (
                <div key={`${name}${index}`} className="group relative">
                  <PlainButton
                    title={`${name} (${[outX, outY, inX, inY].map(hundredths).join(', ')})`}
                    onClick={() => {
                      // Passes on the whole preset, with name and category, not just the four
                      // handles.
                      onSelect(preset)
                      close()
                    }}
                    className="flex w-full flex-col items-center gap-1 rounded-md p-1 text-[11px] hover:bg-text/8"
                  >
                    <EasePresetThumbnail {...preset} />
                    <span className="w-full truncate text-center">{name}</span>
                  </PlainButton>
                  {preset.category === 'Custom' && (
                    <IconButton
                      icon="close"
                      size="xs"
                      iconSize={12}
                      title={`„${name}“ löschen`}
                      className="absolute top-0 right-0 opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
                      onClick={async () => {
                        // Waits for the answer before anything is removed. Deletion goes by name,
                        // so every custom preset of this name goes; built-in ones have no such
                        // button, as they aren't in storage.
                        if (!(await askDelete(`Preset „${name}“`))) return
                        deleteCustomEasePreset(name)
                        reload()
                      }}
                    />
                  )}
                </div>
              )
            })}
          </div>
        </PopoverSurface>
      )}
    </>
  )
}
