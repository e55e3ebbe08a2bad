/*
 * Shows one key field for each stock media service and saves each key on its own under the name it
 * has in StockKeys.
 */
import { hasApiKey, keyStatus, type StockKeys, type StockService, saveApiKeys } from '@/making/world/proxy'
import { useStoreSelector } from '@/ui/shell/store'
import { KeyField } from './KeyField'

/**
 * Builds the storage name from service and ending: pexels gives pexelsApiKey, while jamendo with
 * its own ending gives jamendoClientId. The cast silences the compiler, so a new service needs a
 * matching name in StockKeys.
 */
const row = (service: StockService, label: string, description: string, url: string, name = 'ApiKey') => ({
  service,
  field: `${service}${name}` as keyof StockKeys,
  label,
  description,
  url,
})

const STOCK_SERVICES = [
  row('pexels', 'Pexels', 'Videos und Fotos', 'https://www.pexels.com/api/'),
  row('pixabay', 'Pixabay', 'Videos und Fotos', 'https://pixabay.com/api/docs/'),
  row('freesound', 'Freesound', 'Geräusche', 'https://freesound.org/apiv2/apply/'),
  row('jamendo', 'Jamendo', 'Musik (Client-ID)', 'https://devportal.jamendo.com', 'ClientId'),
]

export function StockMediaSection() {
  // The value is not used; the subscription draws the fields again when the key status changes,
  // and hasApiKey is then asked anew.
  useStoreSelector(keyStatus)
  return STOCK_SERVICES.map(({ service, field, ...row }) => (
    <KeyField
      key={service}
      {...row}
      isSet={hasApiKey(service)}
      onSave={(value) => saveApiKeys({ [field]: value })}
    />
  ))
}
