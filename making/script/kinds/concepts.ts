export const ADVERT_CONCEPTS: Readonly<Record<string, string>> = {
  'problem-solution':
    "PROBLEM → SOLUTION: the viewer's itch in one concrete moment (hook), the product in the moment it fixes it, the result, the call to action.",
  demo: 'DEMO: the product working, step by step, in hands and close-ups from the first second; what it does, why that matters, the call to action.',
  testimonial:
    'TESTIMONIAL: one person who uses it says what changed for them, to the camera, with the product in hand; the proof is their moment; the call to action.',
  'before-after':
    'BEFORE → AFTER: the same situation without the product and with it, cut against each other; the difference is the proof; the call to action.',
  unboxing:
    'UNBOXING / REVEAL: the product arrives, is opened and seen for the first time, the first use, the reaction; the call to action.',
  comparison:
    'COMPARISON: the old way beside the new way, the same task, the product winning on one thing that can be seen; the call to action.',
  moment:
    'THE MOMENT: one everyday moment the product makes better, seen close and warm, the product at its centre; the call to action.',
}

/** "PROBLEM → SOLUTION" and "problem_solution" are the same concept. */
export const conceptSlug = (text: unknown): string =>
  String(text ?? '')
    .toLowerCase()
    .trim()
    .replace(/\s*(?:→|->|_|\/)\s*/g, '-')
    .replace(/\s+/g, '-')
    .replace(/[^a-z-]/g, '')
