import { loadCloud } from '@/making/generation'
import { askText } from '@/ui/editor/kit'

const FIELDS = [
  { key: 'cloud', label: 'Cloud-Name' },
  { key: 'preset', label: 'Upload-Preset (unsigned)' },
] as const

/** Asks once for what the service needs to know, where nobody has set it up. */
export async function setUpCloudinary(): Promise<void> {
  const { cloudinary } = await loadCloud()
  const { cloudName, uploadPreset } = await cloudinary.cloudinaryConfig()
  const known = { cloud: cloudName, preset: uploadPreset }
  for (const { key, label } of FIELDS) {
    if (known[key]) continue
    const text = await askText({
      title: 'Cloudinary einrichten',
      label,
      confirmLabel: 'Weiter',
      text: 'Cloudinary verkleinert Videos und zieht Vorschaubilder heraus. Beide Angaben stehen dort in den Einstellungen.',
    })
    if (!text?.trim()) throw new DOMException('cancelled', 'AbortError')
    localStorage.setItem(`videoeditor_cloudinary_${key}`, text.trim())
  }
}
