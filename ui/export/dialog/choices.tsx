import type { ReactNode } from 'react'
import { cx, FIELD_LABEL_CLASS, SegmentedControl } from '@/ui/shell/kit'

interface ChoicesProps<Value extends string | number> {
  label: string
  /** What the group is called where the label says too little. */
  ariaLabel?: string
  value: Value
  options: readonly { value: Value; label: ReactNode; title?: string }[]
  onChange: (value: Value) => void
  disabled: boolean
  /** In place of one row. */
  grid?: string
  children?: ReactNode
}

export function Choices<Value extends string | number>(props: ChoicesProps<Value>) {
  const { label, ariaLabel = label, grid, children, ...choice } = props
  return (
    <section>
      <h3 className={FIELD_LABEL_CLASS}>{label}</h3>
      <SegmentedControl
        {...choice}
        ariaLabel={ariaLabel}
        className={cx(grid ? `grid! h-auto! w-full auto-rows-[minmax(32px,auto)] ${grid}` : 'w-full')}
      />
      {children}
    </section>
  )
}
