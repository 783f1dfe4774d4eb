/*
 * Draws one JPEG for each topic by letting a headless Chromium render an SVG and taking a
 * screenshot of it. A picture is a hue and some markup whose classes name inks; the style sheet in
 * the loop turns those classes into shades of the hue. The work runs as soon as the module is
 * loaded, one topic after another on a single page, and writes over covers of the same name.
 */
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findChromium } from './chromium.mjs'

/** A small landscape on a canvas of 120 × 160. In `shapes`, the classes name the three inks. */
interface Picture {
  /**
   * Degrees on the HSL wheel. The sky and the mid, dark and line inks are derived from it, while
   * the light ink is the same cream on each cover.
   */
  hue: number
  shapes: string
}

const FOLDER = join(import.meta.dirname, '..', 'public', 'shorts-covers')

const sun = (x: number, y: number, r: number) =>
  `<circle class="light" cx="${x}" cy="${y}" r="${r}"/>`
/**
 * The line ink is stroked and not filled, so it suits open paths; the other three fill the area
 * that a path encloses.
 */
const shape = (ink: 'light' | 'mid' | 'dark' | 'line', path: string) =>
  `<path class="${ink}" d="${path}"/>`
/**
 * Fills the canvas from y 104 down to 104 + 56 = 160. Later shapes paint over earlier ones, so its
 * place in the sum decides what stands on it and what it hides.
 */
const TABLE = shape('dark', 'M0 104h120v56H0z')
/**
 * The far ridge comes first, so that the near one overlaps it. Both reach the lower edge: the far
 * one ends at y 90 and drops 70, the near one at 114 and drops 46.
 */
const HILLS =
  shape('mid', 'M0 96q34-20 66-2t54-4v70H0z') + shape('dark', 'M0 112q50-18 120 2v46H0z')

/**
 * The key becomes the file name: workplace is written to workplace.jpg.
 */
const PICTURES: Record<string, Picture> = {
  workplace: {
    hue: 212,
    shapes:
      shape(
        'mid',
        'M54 58h42a8 8 0 0 1 8 8v16a8 8 0 0 1-8 8v9l-11-9H54a8 8 0 0 1-8-8V66a8 8 0 0 1 8-8',
      ) +
      shape(
        'light',
        'M24 36h42a8 8 0 0 1 8 8v18a8 8 0 0 1-8 8H36l-12 9v-9a8 8 0 0 1-8-8V44a8 8 0 0 1 8-8',
      ) +
      shape('line', 'M28 48h34M28 58h20') +
      TABLE,
  },
  family: {
    hue: 24,
    shapes:
      sun(92, 40, 11) +
      HILLS +
      shape('dark', 'M22 72l30-26 12 10v-8h8v15l10 9h-6v40H28V72z') +
      shape('light', 'M38 76h11v12H38zM55 76h11v12H55z'),
  },
  city: {
    hue: 232,
    shapes:
      sun(84, 46, 16) +
      shape('mid', 'M0 70h20V52h18v30h30V62h22v12h30v86H0z') +
      shape('dark', 'M0 92h12V78h22v14h6V44h22v42h18v8h14V82h26v78H0z') +
      shape('light', 'M45 52h4v5h-4zM53 62h4v5h-4zM45 72h4v5h-4zM18 84h4v5h-4z'),
  },
  travel: {
    hue: 190,
    shapes:
      sun(34, 44, 12) +
      shape('mid', 'M0 96l28-30 16 16 34-42 42 52v68H0z') +
      TABLE +
      shape('light', 'M78 40l10 12-7-2-4 6-3-6-5 1zM62 104h4q-14 8 2 16t4 40H44q24-28 10-38t8-18'),
  },
  health: {
    hue: 350,
    shapes:
      shape('light', 'M60 94C14 64 34 26 60 48 86 26 106 64 60 94') +
      shape('line', 'M14 66h32l6-10 9 22 7-12h38') +
      TABLE,
  },
  study: {
    hue: 204,
    shapes:
      sun(60, 38, 9) +
      TABLE +
      shape('mid', 'M16 64h88v40H16z') +
      shape('light', 'M59 64q-18-10-38-6v40q20-4 38 5zM61 64q18-10 38-6v40q-20-4-38 5z') +
      shape('line', 'M29 70q11-1 22 3M29 80q11-1 22 3M91 70q-11-1-22 3M91 80q-11-1-22 3'),
  },
  nature: {
    hue: 148,
    shapes:
      sun(80, 50, 18) +
      HILLS +
      shape('dark', 'M34 42l14 26h-7l12 22H36v20h-4V90H15l12-22h-7zM62 68l11 28h-9v14h-4V96h-9z'),
  },
  tech: {
    hue: 256,
    shapes:
      shape('line', 'M50 34v62M60 34v62M70 34v62M29 55h62M29 65h62M29 75h62') +
      shape('light', 'M39 44h42v42H39z') +
      shape('mid', 'M50 55h20v20H50z') +
      TABLE,
  },
  food: {
    hue: 34,
    shapes:
      shape('line', 'M46 62q-6-7 0-13t0-13M60 62q-6-8 0-16t0-16M74 62q-6-7 0-13t0-13') +
      TABLE +
      shape('light', 'M24 70h72q-2 22-22 30v4H46v-4q-20-8-22-30'),
  },
  hobby: {
    hue: 174,
    shapes:
      shape('mid', 'M0 94h120v66H0z') +
      shape('light', 'M62 30q26 26 28 56H62zM58 44v42H34z') +
      shape('dark', 'M30 90h64l-9 11H40zM0 110q15-8 30 0t30 0 30 0 30 0v50H0z'),
  },
  emotion: {
    hue: 300,
    shapes:
      sun(60, 66, 28) +
      HILLS +
      shape(
        'dark',
        'M42 108V90a8 8 0 0 1 16 0v18zM60 108V92a8 8 0 0 1 16 0v16zM44 74a6 6 0 1 0 12 0 6 6 0 1 0-12 0M60 77a6 6 0 1 0 12 0 6 6 0 1 0-12 0',
      ),
  },
  money: {
    hue: 48,
    shapes:
      TABLE +
      sun(88, 48, 12) +
      shape(
        'light',
        'M20 97h24v6H20zM20 89h24v6H20zM48 97h24v6H48zM48 89h24v6H48zM48 81h24v6H48zM76 97h24v6H76zM76 89h24v6H76zM76 81h24v6H76zM76 73h24v6H76zM76 65h24v6H76z',
      ) +
      shape('line', 'M88 43v10'),
  },
}

/** Draws the covers of the daily shorts anew, one for each topic. */
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  // Four times the canvas in both directions, so the SVG fills the page without a margin and one
  // unit is 4 pixels.
  const page = await browser.newPage({ viewport: { width: 480, height: 640 } })
  for (const [topic, { hue, shapes }] of Object.entries(PICTURES)) {
    // The sky shifts by 14 degrees on its way down. A sum above 360 wraps round: health goes from
    // 350 to 364, which is 4.
    await page.setContent(`<style>
      body { margin: 0; background: linear-gradient(hsl(${hue} 30% 52%), hsl(${hue + 14} 36% 74%) 65%) }
      svg { display: block }
      .light { fill: hsl(42 60% 92%) }
      .mid { fill: hsl(${hue} 26% 42%) }
      .dark { fill: hsl(${hue} 30% 24%) }
      .line { fill: none; stroke: hsl(${hue} 28% 34%); stroke-width: 2; stroke-linecap: round; stroke-linejoin: round }
    </style><svg viewBox="0 0 120 160">${shapes}</svg>`)
    // Playwright takes the image format from the .jpg ending, and quality is an option for JPEG,
    // not for PNG.
    await page.screenshot({ path: join(FOLDER, `${topic}.jpg`), quality: 82 })
  }
} finally {
  await browser.close()
}
