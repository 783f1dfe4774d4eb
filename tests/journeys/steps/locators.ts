import type { Page } from '@playwright/test'

// A text has to be the whole name: "阅读" must not find "阅读统计".

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true })

export const heading = (page: Page, name: string | RegExp) =>
  page.getByRole('heading', { name, exact: true })
