import type { CraftQuestion } from '@/making/runs'
import { cx, PlainButton, Slider } from '@/ui/shell/kit'

export type ControlValues = Readonly<Record<string, unknown>>

interface CraftControlsProps {
  controls: CraftQuestion['controls']
  values: ControlValues
  onChange: (id: string, value: number | boolean) => void
}

export const CraftControls = ({ controls, values, onChange }: CraftControlsProps) => (
  <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
    {controls.map(({ id, type, label, min = 0, max = 100, step = 1 }) =>
      type === 'toggle' ? (
        <PlainButton
          key={id}
          aria-pressed={values[id] === true}
          onClick={() => onChange(id, values[id] !== true)}
          className={cx(
            'h-7 rounded-full border px-3 text-xs',
            values[id] === true ? 'border-accent bg-accent/15' : 'border-line hover:bg-text/8',
          )}
        >
          {label}
        </PlainButton>
      ) : (
        <Slider
          key={id}
          layout="inline"
          className="w-52"
          {...{ label, min, max, step }}
          value={Number(values[id]) || min}
          onChange={(value) => onChange(id, value)}
        />
      ),
    )}
  </div>
)
