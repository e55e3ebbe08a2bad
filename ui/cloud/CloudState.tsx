import { useState } from 'react'
import { useEditor, useEditorView } from '@/ui/editor/state'
import { cloudCopies, cloudCopyOf } from '@/ui/projects'
import { Button, Icon, PopoverSurface, usePopoverPosition } from '@/ui/shell/kit'
import { shallowEqual, useStoreSelector } from '@/ui/shell/store'

function Behind({ reason }: { reason: string }) {
  const { saveProject } = useEditor()
  const [isOpen, setOpen] = useState(false)
  const popover = usePopoverPosition(isOpen, () => setOpen(false), { estimatedHeight: 120 })
  return (
    <>
      <Button
        ref={popover.triggerRef}
        size="xs"
        variant="ghost"
        aria-expanded={isOpen}
        title="Der letzte Stand ist nicht in der Cloud: mehr dazu"
        className="shrink-0 text-warning!"
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="cloud_off" size={14} />
        Nicht in der Cloud
      </Button>
      <PopoverSurface
        popover={popover}
        width={300}
        role="dialog"
        label="Nicht in der Cloud"
        className="flex flex-col items-start gap-3 p-3 text-[13px]"
      >
        <p className="wrap-anywhere select-text">
          Auf diesem Computer ist alles gespeichert, in der Cloud fehlt der letzte Stand. {reason}
        </p>
        <Button size="xs" autoFocus onClick={() => void saveProject(false)}>
          Noch einmal versuchen
        </Button>
      </PopoverSurface>
    </>
  )
}

/** Tells whether the cloud has what is saved here. */
export function CloudState() {
  const projectId = useEditorView((view) => view.projectId)
  const copy = useStoreSelector(cloudCopies, () => (projectId ? cloudCopyOf(projectId) : null), shallowEqual)
  if (!copy) return null
  if (copy.kind === 'behind') return <Behind reason={copy.reason} />
  const [icon, title] =
    copy.kind === 'sending'
      ? ['cloud_upload', 'Wird in die Cloud übertragen…']
      : ['cloud_done', `In der Cloud seit ${new Date(copy.at).toLocaleTimeString('de-DE')}`]
  return (
    <span role="status" title={title} aria-label={title} className="flex px-1 text-muted">
      <Icon name={icon} size={14} />
    </span>
  )
}
