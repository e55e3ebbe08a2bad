import { Modal } from '@/ui/shell/kit'

export function SettingsDialog({ onClose }: { onClose: () => void }) {
  return <Modal title="Einstellungen" icon="settings" onClose={onClose} />
}
