/*
 * Shows a button that opens a media dialog limited to audio and passes on the id of what is picked
 * there. The dialog is mounted only while `isOpen`, and asks to be closed through `onClose`.
 */
import { useState } from 'react'
import type { MediaItem } from '@/common/project'
import { IconButton } from '@/ui/shell/kit'
import { MediaPickerDialog } from './MediaPickerDialog'

interface AudioButtonProps {
  /**
   * Lights the button and names the recording in its tooltip; the dialog isn't told of it.
   */
  chosen?: MediaItem
  onChoose: (mediaId: string) => void
}

/** Asks for one of the project's recordings. */
export function AudioButton({ chosen, onChoose }: AudioButtonProps) {
  const [isOpen, setOpen] = useState(false)
  const title = 'Audio wählen'
  return (
    <>
      <IconButton
        icon="music_note"
        size="xs"
        active={Boolean(chosen)}
        title={chosen ? `Audio: ${chosen.name}` : title}
        aria-label={title}
        onClick={() => setOpen(true)}
      />
      {isOpen && (
        <MediaPickerDialog
          title={title}
          filterTypes={['audio']}
          onSelect={({ id }) => onChoose(id)}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
