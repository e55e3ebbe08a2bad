/** Formulas to begin with. Their result is added to the property's own value. */
export const STARTING_TEXTS: Readonly<Record<string, string>> = {
  Wiggle: 'wiggle(3, 50)',
  Bounce: '-100 * Math.abs(Math.cos(time * 3 * Math.PI)) * Math.exp(-time * 3)',
  Elastic: '40 * Math.exp(-5 * time) * Math.sin(3 * Math.PI * time)',
  Spring: '100 * Math.exp(-5 * time) * Math.cos(8.66 * time)',
  Overshoot: '20 * Math.sin(2.5 * Math.PI * time) * Math.max(0, 1 - time / 0.8) ** 2',
  'Loop Out': 'loopOut("cycle")',
  'Loop In': 'loopIn("cycle")',
  'Sine Wave': '30 * Math.sin(2 * Math.PI * 1 * time)',
  'Cosine Wave': '30 * Math.cos(2 * Math.PI * 1 * time)',
  Pulse: '100 * Math.exp(-5 * ((time * 2) % 1))',
  Decay: 'value * (Math.exp(-3 * time) - 1)',
  Inertia: 'value * (0.9 ** (60 * time) - 1)',
  'Smooth Random': '20 * (Math.sin(2.31 * time) * Math.cos(1.73 * time) + 0.5 * Math.sin(5.17 * time))',
  Step: '50 * Math.floor(((time * 2) % 1) * 4) / 3 - 25',
  Noise: 'wiggle(1, 30, 2)',
  'Follow Through': '30 * Math.exp(-6 * time) * Math.sin(8 * Math.PI * time)',
}

/** Names that an expression can use. */
export const REFERENCE: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  Zeit: {
    time: 'Sekunden seit dem Beginn des Clips',
    duration: 'Länge des Clips in Sekunden',
    'posterizeTime(12)': 'Die Zeit in groben Schritten, hier 12 in der Sekunde',
    'timeToFrames()': 'Die Zeit als Zahl der Bilder',
  },
  Eigenschaft: {
    '100 - value': 'Setzt die Eigenschaft auf einen Wert, hier 100',
    value: 'Der Wert der Eigenschaft ohne diese Expression; das Ergebnis kommt dazu',
    'thisProperty.valueAtTime(time - 0.5) - value': 'Folgt den Keyframes eine halbe Sekunde später',
    'loopOut("cycle")': 'Wiederholt die Keyframes nach dem letzten',
    'loopIn("cycle")': 'Wiederholt die Keyframes vor dem ersten',
    'velocityAtTime(time)': 'Wie schnell sich der Wert ändert',
  },
  Bewegung: {
    'wiggle(3, 50)': 'Schwankt zufällig, hier 3-mal in der Sekunde um bis zu 50',
    'random(0, 100)': 'Eine zufällige Zahl',
    'linear(time, 0, 1, 0, 100)': 'Geht gleichmäßig von 0 auf 100',
    'ease(time, 0, 1, 0, 100)': 'Geht weich von 0 auf 100',
    'clamp(value, 0, 100) - value': 'Hält den Wert der Eigenschaft in Grenzen',
    'Math.sin(time)': 'Alle Funktionen von Math',
  },
  'Ebenen und Ton': {
    'thisComp.layer("Name").transform.rotation.value - value': 'Folgt einer anderen Ebene',
    'thisComp.width': 'Breite des Bildes',
    'audioBass()': 'Stärke der Bässe, 0 bis 1',
    'audioLevel(0)': 'Lautstärke links, 0 bis 1',
  },
}
