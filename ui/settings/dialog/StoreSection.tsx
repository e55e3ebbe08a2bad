/*
 * Draws the rows that the settings store describes for a group, as toggles, sliders or lists, and
 * writes each change straight back.
 */
import { useState } from 'react'
import { editorSettings, settingRowsOf } from '@/ui/settings'
import { SelectSettingRow, SliderSettingRow, ToggleSettingRow } from './rows'

export function StoreSection({ group }: { group: string }) {
  const [, redraw] = useState(0)
  // A row that needs another setting appears only while that one is exactly true; the redraw after
  // each change brings it in or takes it away.
  const rows = settingRowsOf(group).filter(({ row }) => !row.needs || editorSettings.get(row.needs) === true)
  return rows.map(({ path, row }) => {
    const value = editorSettings.get(path)
    const set = (next: unknown) => {
      // A list answers texts.
      editorSettings.set(path, typeof value === 'number' ? Number(next) : next)
      redraw((count) => count + 1)
    }
    const common = { label: row.label, description: row.description }
    if (row.kind === 'toggle')
      return <ToggleSettingRow key={path} {...common} value={value === true} onChange={set} />
    if (row.kind === 'slider') {
      const { worth = 1, ...slider } = row
      // Sliders show the stored value divided by worth: with a worth of 0.01, a stored 0.5 appears
      // as 50, and moving to 80 stores 0.8.
      const shown = Number(value) / worth
      return <SliderSettingRow key={path} {...slider} value={shown} onChange={(next) => set(next * worth)} />
    }
    return (
      <SelectSettingRow key={path} {...common} options={row.options} value={String(value)} onChange={set} />
    )
  })
}
