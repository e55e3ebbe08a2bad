/*
 * Small controls that the inspector's rows are built of, thin wrappers that give shared kit
 * components a fixed look and a narrower set of props. They keep no state: the value comes in, and
 * a change goes out through the callback.
 */
import type { ComponentProps } from 'react'
import {
  cx,
  InlineNumberField,
  LabeledRow,
  NumberInput,
  PlainButton,
  SmallIconButton,
  Toggle,
} from '@/ui/shell/kit'

interface KeyframeDiamondProps {
  /**
   * Whether the diamond is filled and announced as pressed; PropertySlider passes whether a
   * keyframe stands at the playhead, not whether the property has some elsewhere.
   */
  hasKeyframes: boolean
  onClick: () => void
  title: string
  size?: number
}

export const KeyframeDiamond = ({ hasKeyframes, onClick, title, size = 14 }: KeyframeDiamondProps) => (
  <PlainButton
    label={title}
    aria-pressed={hasKeyframes}
    onClick={onClick}
    className="flex size-6 shrink-0 items-center justify-center rounded hover:bg-text/8"
  >
    <svg width={size} height={size} viewBox="0 0 14 14" aria-hidden="true">
      <path
        d="M7 1 13 7 7 13 1 7Z"
        className={
          hasKeyframes
            ? 'fill-warning stroke-warning drop-shadow-[0_0_3px_var(--color-warning)]'
            : 'fill-none stroke-muted'
        }
      />
    </svg>
  </PlainButton>
)

interface ValueFieldProps
  extends Pick<ComponentProps<typeof InlineNumberField>, 'unit' | 'min' | 'max' | 'step' | 'onChange'> {
  value: number
  label?: string
}

/**
 * A step of 0.05 leaves the decimals open, while 0.1, 1 or no step at all fixes them at one.
 */
export const ValueField = ({ label, ...props }: ValueFieldProps) => (
  // Finer steps show as many decimals as they need.
  <InlineNumberField {...props} decimals={(props.step ?? 1) < 0.1 ? undefined : 1} ariaLabel={label} />
)

export const ResetButton = ({ onClick, disabled }: { onClick: () => void; disabled?: boolean }) => (
  <SmallIconButton
    icon="restart_alt"
    title="Zurücksetzen"
    disabled={disabled}
    onClick={onClick}
    className="size-6!"
  />
)

interface NumberFieldProps extends Omit<ComponentProps<typeof NumberInput>, 'value' | 'onChange'> {
  value: number
  onChange: (value: number) => void
}

/** Only what reads as a number is reported. */
export const NumberField = ({ onChange, className, ...rest }: NumberFieldProps) => (
  <NumberInput
    {...rest}
    onChange={(event) => {
      // An emptied field gives NaN and is not reported, so the caller keeps its last number;
      // "12px" is reported as 12, since parseFloat stops at the first character that doesn't fit.
      const number = Number.parseFloat(event.target.value)
      if (Number.isFinite(number)) onChange(number)
    }}
    className={cx('h-7 rounded-md border border-line bg-text/5 px-1.5 text-xs', className)}
  />
)

/** A number beside its name. */
export const NumberRow = ({
  label,
  ...field
}: { label: string } & ComponentProps<typeof InlineNumberField>) => (
  <LabeledRow label={label}>
    <InlineNumberField ariaLabel={label} {...field} />
  </LabeledRow>
)

interface CheckRowProps {
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
  title?: string
}

/**
 * The label goes out twice, as styled text to be seen and as a plain string for the accessible
 * name.
 */
export const CheckRow = ({ label, ...toggle }: CheckRowProps) => (
  <Toggle {...toggle} label={<span className="text-muted text-xs">{label}</span>} ariaLabel={label} />
)
