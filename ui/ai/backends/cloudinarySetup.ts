/*
 * Asks for the Cloudinary settings that the loaded configuration lacks, one dialog after the
 * other, and stores each answer in localStorage.
 */
import { pasted } from '@/common/basics'
import { loadCloud } from '@/making/generation'
import { askText } from '@/ui/editor/kit'

/**
 * "known" is the property read from the configuration, "key" the ending of the localStorage name.
 */
const FIELDS = [
  { key: 'cloud', known: 'cloudName', label: 'Cloud-Name' },
  { key: 'preset', known: 'uploadPreset', label: 'Upload-Preset (unsigned)' },
] as const

/** Asks once for what the service needs to know, where nobody has set it up. */
export async function setUpCloudinary(): Promise<void> {
  const { cloudinary } = await loadCloud()
  const config = await cloudinary.cloudinaryConfig()
  for (const { key, known, label } of FIELDS) {
    if (config[known]) continue
    const text = await askText({
      title: 'Cloudinary einrichten',
      label,
      confirmLabel: 'Weiter',
      text: 'Cloudinary verkleinert Videos und zieht Vorschaubilder heraus. Beide Angaben stehen dort in den Einstellungen.',
    })
    // A closed dialog or a blank answer ends the setup as an AbortError; an answer given before it
    // stays stored.
    if (!text?.trim()) throw new DOMException('cancelled', 'AbortError')
    localStorage.setItem(`videoeditor_cloudinary_${key}`, pasted(text))
  }
}
