import { askConfirm } from '@/ui/editor/kit'

/** How much a service is to speak, as it is asked for before that costs. */
export const lettersAt = (service: string, letters: number) =>
  `${service}: bis zu ${letters.toLocaleString('de-DE')} Zeichen`

export const maySpeak = (price: string): Promise<boolean> =>
  askConfirm({
    title: 'Text sprechen lassen',
    text: `Das kostet Guthaben. ${price}.`,
    confirmLabel: 'Sprechen',
  })
