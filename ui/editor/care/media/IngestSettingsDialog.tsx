/*
 * Lets the user choose how imported media are treated: whether light copies are made, at what
 * share of the height, and whether files are copied into the project. Edits stay in a local draft
 * until they are confirmed; closing the dialog drops them. Confirming stores the whole draft as
 * ingestSettings, which followProxies watches, so switching copies on also affects videos already
 * in the project.
 */
import { useState } from 'react'
import type { DialogProps } from '@/ui/editor/features'
import { rowsOf } from '@/ui/editor/kit'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { Modal, Toggle } from '@/ui/shell/kit'

/**
 * The values are the keys that autoProxies looks up as scales; one it does not know counts as a
 * quarter. A playable video 1080 high gets '720p' at 1/2 (540) and '480p' at 1/4 (270) and 1/8
 * (135).
 */
export const INGEST_PROXY_RESOLUTIONS = [
  { value: '1/2', label: '1/2 Auflösung' },
  { value: '1/4', label: '1/4 Auflösung' },
  { value: '1/8', label: '1/8 Auflösung' },
]
export const INGEST_PROXY_CODECS = [
  { value: 'h264', label: 'H.264', title: 'Kleinere Dateien, GPU-beschleunigt' },
  // A proxy is there to be played, which pages do with H.264 alone.
  {
    value: 'prores-proxy',
    label: 'ProRes Proxy',
    title: 'Die Vorschau kann ProRes nicht abspielen',
    disabled: true,
  },
]

/**
 * Fills in what a project has not stored yet. The quarter matches the fallback in autoProxies, so
 * the dialog shows what would be used.
 */
const DEFAULTS = { proxyEnabled: false, proxyResolution: '1/4', proxyCodec: 'h264', copyToProject: true }

/** How media are treated that come into the project. */
export function IngestSettingsDialog({ onClose }: DialogProps) {
  const dispatch = useDispatch()
  const current = useEditorSelector((state) => state.ingestSettings)
  // Later spreads win: stored settings replace the defaults, and the codec is then set to H.264
  // whatever was stored, since the other choice is disabled.
  const [settings, setSettings] = useState({ ...DEFAULTS, ...current, proxyCodec: 'h264' })
  const change = (changes: Partial<typeof settings>) => setSettings((all) => ({ ...all, ...changes }))
  const rows = rowsOf(settings, change)
  const { proxyEnabled, copyToProject } = settings
  return (
    <Modal
      title="Import-Einstellungen"
      icon="settings"
      size="lg"
      onClose={onClose}
      confirmLabel="Speichern"
      onConfirm={() => {
        dispatch({ type: 'SET_INGEST_SETTINGS', payload: settings })
        onClose()
      }}
    >
      <Toggle
        label="Proxys erzeugen"
        title="Proxys in niedriger Auflösung für flüssiges Arbeiten erzeugen"
        checked={proxyEnabled}
        onChange={(proxyEnabled) => change({ proxyEnabled })}
      />
      <div inert={!proxyEnabled} className={proxyEnabled ? 'my-3 space-y-1' : 'my-3 space-y-1 opacity-40'}>
        {rows.segments('proxyResolution', 'Auflösung', INGEST_PROXY_RESOLUTIONS)}
        {rows.segments('proxyCodec', 'Codec', INGEST_PROXY_CODECS)}
      </div>
      <Toggle
        label="In den Projektordner kopieren"
        title="Importierte Medien in das Projektverzeichnis kopieren"
        checked={copyToProject}
        onChange={(copyToProject) => change({ copyToProject })}
      />
    </Modal>
  )
}
