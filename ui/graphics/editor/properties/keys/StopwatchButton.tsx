import { SmallIconButton } from '@/ui/shell/kit'

interface StopwatchButtonProps {
  animated: boolean
  name: string
  onToggle: () => void
  disabled?: boolean
}

export const StopwatchButton = ({ animated, name, onToggle, disabled }: StopwatchButtonProps) => (
  <SmallIconButton
    icon="timer"
    title="Stoppuhr"
    aria-label={`Stoppuhr ${name}`}
    pressed={animated}
    disabled={disabled}
    onClick={onToggle}
    className="size-5! shrink-0 rounded!"
  />
)
