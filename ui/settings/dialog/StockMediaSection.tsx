import { useEffect, useState } from 'react'
import { isAsked } from '@/common/services'
import { hasApiKey, onKeyStatus, type StockKeys, type StockService, saveApiKeys } from '@/making/world/proxy'
import { KeyField } from './KeyField'

const ALL_SERVICES: {
  service: StockService
  field: keyof StockKeys
  label: string
  description: string
  url: string
}[] = [
  {
    service: 'pexels',
    field: 'pexelsApiKey',
    label: 'Pexels',
    description: 'Videos und Fotos',
    url: 'https://www.pexels.com/api/',
  },
  {
    service: 'pixabay',
    field: 'pixabayApiKey',
    label: 'Pixabay',
    description: 'Videos, Fotos und Musik',
    url: 'https://pixabay.com/api/docs/',
  },
  {
    service: 'freesound',
    field: 'freesoundApiKey',
    label: 'Freesound',
    description: 'Geräusche',
    url: 'https://freesound.org/apiv2/apply/',
  },
  {
    service: 'jamendo',
    field: 'jamendoClientId',
    label: 'Jamendo',
    description: 'Musik (Client-ID)',
    url: 'https://devportal.jamendo.com',
  },
]

export const STOCK_SERVICES = ALL_SERVICES.filter(({ service }) => isAsked(service))

export function StockMediaSection() {
  const [, redraw] = useState(0)
  useEffect(() => onKeyStatus(() => redraw((count) => count + 1)), [])
  return STOCK_SERVICES.map(({ service, field, ...row }) => (
    <KeyField
      key={service}
      {...row}
      isSet={hasApiKey(service)}
      onSave={(value) => saveApiKeys({ [field]: value })}
    />
  ))
}
