import { useEffect, useState } from 'react'
import { BUNDLED_FONT_WEIGHTS, emojiSvgUrl, ensureFontsReady, fontFamilyStack } from './index'

const FAMILIES = Object.keys(BUNDLED_FONT_WEIGHTS)

export default function FontsPage() {
  const [ready, setReady] = useState(false)
  useEffect(() => void ensureFontsReady(FAMILIES).then(() => setReady(true)), [])
  if (!ready) return null
  return (
    <main className="h-full columns-4 overflow-y-auto p-4" data-ready="">
      {FAMILIES.map((family) => (
        <p key={family} className="truncate text-lg" style={{ fontFamily: fontFamilyStack(family) }}>
          {family} Äß 123 <b>Fett</b>
        </p>
      ))}
      {['🎬', '❤️‍🔥', '👁️‍🗨️'].map((emoji) => (
        <img key={emoji} src={emojiSvgUrl(emoji)} alt={emoji} className="inline size-8" />
      ))}
    </main>
  )
}
