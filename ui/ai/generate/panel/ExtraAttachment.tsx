import { useState } from 'react'
import type { MediaKind } from '@/common/project'
import { MediaPickerDialog } from '@/ui/editor/kit'
import { IconButton } from '@/ui/shell/kit'
import type { GenerationAttachment } from '../types'
import { mediaItemToAttachment } from './attachment'

interface ExtraAttachmentProps {
  icon: string
  title: string
  type: MediaKind
  value: GenerationAttachment | null
  onChange: (value: GenerationAttachment | null) => void
}

/** A further medium that only some models take; a second click takes it away. */
export function ExtraAttachment({ icon, title, type, value, onChange }: ExtraAttachmentProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <IconButton
        icon={icon}
        size="xs"
        active={value !== null}
        title={value ? `${title}: ${value.name} (entfernen)` : title}
        aria-label={title}
        onClick={() => (value ? onChange(null) : setOpen(true))}
      />
      {isOpen && (
        <MediaPickerDialog
          title={title}
          filterTypes={[type]}
          onSelect={(item) => mediaItemToAttachment(item).then(onChange)}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
