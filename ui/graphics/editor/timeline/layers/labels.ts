/** The colours that tell layers apart; the first one stands for none. */
const LABEL_COLORS = [
  null,
  '#b53838',
  '#e4d84c',
  '#a9cbc7',
  '#e5bcc9',
  '#a9a9ca',
  '#e7c19e',
  '#b3c7b3',
  '#677de0',
  '#4aa44c',
  '#8e2c9a',
  '#e8920d',
  '#7f452a',
  '#f46dd6',
  '#3db8cc',
  '#a89677',
  '#1e401e',
] as const

export const labelColor = (label: number): string => LABEL_COLORS[label] ?? 'var(--color-accent)'
