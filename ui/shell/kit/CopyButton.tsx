import { type ComponentProps, useState } from 'react'
import { SmallButton } from './buttons'
import { copyToClipboard } from './clipboard'

interface CopyButtonProps extends Omit<ComponentProps<typeof SmallButton>, 'onClick'> {
  text: string
}

/** Copies a text, and says so for a moment. */
export function CopyButton({ text, children = 'Kopieren', ...look }: CopyButtonProps) {
  const [isCopied, setCopied] = useState(false)
  const copy = async () => {
    setCopied(await copyToClipboard(text))
    setTimeout(setCopied, 1500, false)
  }
  return (
    <SmallButton variant="ghost" {...look} onClick={() => void copy()}>
      {isCopied ? 'Kopiert' : children}
    </SmallButton>
  )
}
