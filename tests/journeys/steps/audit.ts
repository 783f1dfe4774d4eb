import type { Page } from '@playwright/test'
import axe from 'axe-core'

/** Collects uncaught errors and policy violations, of the page and of its frames. */
export function watchFaults(page: Page): string[] {
  const faults: string[] = []
  page.on('pageerror', (error) => faults.push(`${page.url()}: ${error.stack}`))
  page.on('console', (message) => {
    if (/Content.Security.Policy/i.test(message.text()))
      faults.push(`${page.url()}: ${message.text()}`)
  })
  return faults
}

/** Texts and controls that reach over the window's edge and cannot be scrolled to. */
export function findOverflow(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const scrollsSideways = (element: Element | null): boolean =>
      element !== null &&
      (/auto|scroll/.test(getComputedStyle(element).overflowX) ||
        scrollsSideways(element.parentElement))
    const parts = document.querySelectorAll('html, main, h1, h2, h3, p, a, button, input, .card')
    return [...parts]
      .filter((part) => {
        if (part.closest('[inert]') || !part.checkVisibility()) return false
        if (part.matches('html, main')) return part.scrollWidth > innerWidth
        const { left, right } = part.getBoundingClientRect()
        return (left < -1 || right > innerWidth + 1) && !scrollsSideways(part.parentElement)
      })
      .map((part) => part.outerHTML.slice(0, 160))
  })
}

/** Serious faults of names, roles and contrast, or of one rule only. A book's pages are not ours. */
export async function findAccessFaults(page: Page, onlyRule?: string): Promise<string[]> {
  if (await page.evaluate(() => !('axe' in window))) await page.evaluate(axe.source)
  const options: axe.RunOptions = {
    iframes: false,
    resultTypes: ['violations'],
    runOnly: onlyRule,
    // Rows and cards are named by what they do ("查看难词诊所"), not by the figures they show.
    rules: { 'label-content-name-mismatch': { enabled: false } },
  }
  return page.evaluate(async (options) => {
    const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(options)
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ nodes }) => nodes.map((node) => `${node.html}\n${node.failureSummary}`))
  }, options)
}
