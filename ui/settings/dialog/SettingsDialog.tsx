/*
 * Shows the settings as a modal with the categories on the left and the chosen one on the right.
 * The chosen id is the only state; it decides which rows of the settings store appear and which
 * section of its own follows them. Closing through the modal first leaves the focused field, so
 * that its text is saved.
 */
import { Suspense, useState } from 'react'
import { cx, Icon, Modal, PanelHeader, PlainButton } from '@/ui/shell/kit'
import { SETTINGS_CATEGORIES } from './categories'
import { StoreSection } from './StoreSection'

interface SettingsDialogProps {
  onClose: () => void
  /** Beside open work, where signing out would end it. */
  withoutAccount?: boolean
  /** The category that is shown first. */
  startsAt?: string
}

/**
 * The form without the account category, opening on the general one.
 */
export const EditorSettingsDialog = ({ onClose }: { onClose: () => void }) => (
  <SettingsDialog withoutAccount onClose={onClose} />
)

/** Everything the user can set; each change counts at once. */
export function SettingsDialog({ onClose, withoutAccount, startsAt = 'general' }: SettingsDialogProps) {
  // Read only when the dialog mounts; a later change of startsAt does not switch the category.
  const [activeId, setActiveId] = useState(startsAt)
  // The id must belong to SETTINGS_CATEGORIES, since nothing catches a miss. That list leaves out
  // categories with nothing to show, so an id that exists in one setup can be absent in another.
  const active = SETTINGS_CATEGORIES.find(({ id }) => id === activeId)!
  // The order matters: blur runs the field's handlers while the field is still mounted, and only
  // then may the parent take the dialog away. The instanceof test also covers the case that
  // nothing has focus.
  const close = () => {
    // Escape leaves no field, and what is typed counts when its field is left.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    onClose()
  }
  // The section is keyed by the category, so a switch mounts it anew and starts with fresh state
  // and scroll position. The general category also shows the store's project group. Suspense is
  // needed because some sections load only when they are first shown.
  return (
    <Modal variant="bare" backdropCloses={false} onClose={close}>
      <div
        role="dialog"
        aria-modal="true"
        aria-labelledby="settings-title"
        className="flex h-[min(900px,calc(100vh-64px))] w-[min(920px,calc(100vw-64px))] flex-col overflow-hidden rounded-2xl border border-line bg-surface-1 shadow-dialog"
      >
        <PanelHeader large title="Einstellungen" titleId="settings-title" icon="settings" onClose={onClose} />
        <div className="flex min-h-0 flex-1">
          <nav
            aria-label="Kategorien"
            className="flex w-52 shrink-0 flex-col gap-0.5 overflow-y-auto px-3 pb-3"
          >
            {SETTINGS_CATEGORIES.filter(({ id }) => !withoutAccount || id !== 'account').map(
              ({ id, name, icon }) => (
                <PlainButton
                  key={id}
                  data-autofocus={id === activeId ? '' : undefined}
                  aria-current={id === activeId ? 'page' : undefined}
                  onClick={() => setActiveId(id)}
                  className={cx(
                    'flex h-9 shrink-0 items-center gap-3 rounded-lg px-3 text-left text-[13px] transition-colors',
                    id === activeId ? 'bg-text/10 font-medium' : 'text-muted hover:bg-text/5 hover:text-text',
                  )}
                >
                  <Icon name={icon} />
                  {name}
                </PlainButton>
              ),
            )}
          </nav>
          <section
            key={active.id}
            className="min-w-0 flex-1 overflow-y-auto border-l border-line px-7 pt-1 pb-7"
          >
            <h3 className="mb-4 text-base font-semibold">{active.name}</h3>
            <StoreSection group={active.id} />
            {active.id === 'general' && <StoreSection group="project" />}
            <Suspense>{active.Section && <active.Section onClose={onClose} />}</Suspense>
          </section>
        </div>
      </div>
    </Modal>
  )
}
