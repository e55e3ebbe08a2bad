/*
 * Draws an icon button from a command id: the click runs that command and the tooltip is built
 * with the same id, so the two can't drift apart.
 */
import type { ComponentProps } from 'react'
import type { CommandId } from '@/common/menu'
import { useRunCommand } from '@/ui/editor/commands'
import { useWithKey } from '@/ui/settings'
import { IconButton } from '@/ui/shell/kit'

type Look = Omit<ComponentProps<typeof IconButton>, 'onClick'>

/** Does what a key does, and says which. */
export function CommandButton({ command, title, ...look }: Look & { command: CommandId; title: string }) {
  const run = useRunCommand()
  const withKey = useWithKey()
  return <IconButton {...look} title={withKey(title, command)} onClick={() => run(command)} />
}
