/** Models often write a line break as two characters. */
export const lineBreaks = (text: string) => text.replaceAll('\\n', '\n')
