import { useState } from 'react'
import { IconButton } from '@/ui/shell/kit'

interface ArmedButtonProps {
  icon: string
  title: string
  /** Stands in place of the title until it was pressed again. */
  question: string
  onConfirm: () => void
}

/** Does something that is soon regretted with the second press alone. */
export function ArmedButton({ icon, title, question, onConfirm }: ArmedButtonProps) {
  const [armed, setArmed] = useState(false)
  return (
    <IconButton
      icon={armed ? 'check' : icon}
      size="xs"
      active={armed}
      title={armed ? question : title}
      aria-label={title}
      onBlur={() => setArmed(false)}
      onClick={() => {
        if (armed) onConfirm()
        setArmed(!armed)
      }}
    />
  )
}
