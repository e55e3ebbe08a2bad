import type { ComponentProps } from 'react'
import { IconButton } from '@/ui/shell/kit'

/** A button as all of the timeline's bar are. */
export const ToolButton = (props: ComponentProps<typeof IconButton>) => (
  <IconButton size="xs" iconSize={17} aria-pressed={props.active} {...props} />
)
