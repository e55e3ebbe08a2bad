import type { DialogProps } from '@/ui/editor/features'
import { useEditor } from '@/ui/editor/state'
import { Button, EmptyState, Modal } from '@/ui/shell/kit'

interface NoFilmProps extends DialogProps {
  title: string
  onChoose: () => void
}

/** What can be done where nothing is there to be posted. */
export function NoFilm({ title, onClose, onChoose }: NoFilmProps) {
  const { setShowExportDialog } = useEditor()
  return (
    <Modal title={title} icon="share" size="lg" onClose={onClose}>
      <EmptyState icon="movie" message="Von diesem Projekt gibt es noch kein fertiges Video.">
        <div className="mt-4 flex gap-2">
          <Button
            onClick={() => {
              onClose()
              setShowExportDialog(true)
            }}
          >
            Exportieren…
          </Button>
          <Button variant="secondary" onClick={onChoose}>
            Datei wählen…
          </Button>
        </div>
      </EmptyState>
    </Modal>
  )
}
