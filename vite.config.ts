import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, runnerImport } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'

// Node can't load the colour library as it is published; Vite's own loader can.
const load = async <Module>(file: string) =>
  (
    await runnerImport<Module>(file, {
      environments: { inline: { resolve: { noExternal: true } } },
      logLevel: 'error',
    })
  ).module
const { appIdentity } = await load<typeof import('./src/values/identity')>(
  './src/values/identity.ts',
)
const { brandPalette } = await load<typeof import('./src/ui/brand-palette')>(
  './src/ui/brand-palette.ts',
)
const { schemaText } = await load<typeof import('./src/db/schema-digest')>(
  './src/db/schema-digest.ts',
)
const palette = { light: brandPalette(false), dark: brandPalette(true) }

let builtFolder = 'dist'

/**
 * While a version is being published, a server may still answer with files of the last one, or with
 * the start page for those that are missing. A phone that kept such files could not open the app any
 * more: it takes a new version only when each file is the one that was built.
 */
const withDigests = async <Entry extends { url: string }>(manifest: Entry[]) => ({
  manifest: await Promise.all(
    manifest.map(async (entry) => {
      const file = await readFile(join(builtFolder, entry.url))
      return { ...entry, integrity: `sha256-${createHash('sha256').update(file).digest('base64')}` }
    }),
  ),
})

export default defineConfig({
  define: { BRAND_PALETTE: JSON.stringify(palette) },
  worker: { format: 'es' },
  optimizeDeps: {
    // All pages and the worker: what is found late makes the development server reload.
    entries: ['src/**/*.tsx', 'src/core.worker.ts'],
    exclude: ['@sqlite.org/sqlite-wasm'],
  },
  build: { target: 'es2023' },
  server: { port: 4173 },
  preview: { port: 4173 },
  plugins: [
    react(),
    {
      // The development server works it out anew, as tables change under it.
      name: 'schema-digest',
      apply: 'build',
      config: () => ({
        define: {
          SCHEMA_DIGEST: JSON.stringify(createHash('sha256').update(schemaText()).digest('hex')),
        },
      }),
    },
    {
      // The app's colours from the first moment, by day and by night, also in the phone's status bar.
      name: 'start-colors',
      transformIndexHtml: () =>
        Object.entries(palette).flatMap(([scheme, { background, text }]) => {
          const media = `(prefers-color-scheme: ${scheme})`
          return [
            { tag: 'meta', attrs: { name: 'theme-color', media, content: background.default } },
            {
              tag: 'style',
              attrs: { media },
              children: `body { background: ${background.default}; color: ${text.primary} }`,
            },
          ]
        }),
    },
    {
      // A screen that imports a service by mistake would carry SQL and every rule to the page.
      name: 'page-without-database',
      apply: 'build',
      generateBundle(_, bundle) {
        for (const chunk of Object.values(bundle)) {
          if (chunk.type !== 'chunk') continue
          const found = chunk.moduleIds.filter((id) => /\/src\/db\/|sqlite-wasm/.test(id))
          if (found.length === 0) continue
          const importers = found.flatMap((id) => this.getModuleInfo(id)?.importers ?? [])
          this.error(
            `The page's ${chunk.fileName} holds ${found.join(', ')}, imported by ${importers.join(', ')}`,
          )
        }
      },
    },
    {
      name: 'built-folder',
      configResolved({ root, build }) {
        builtFolder = resolve(root, build.outDir)
      },
    },
    VitePWA({
      // A new version waits until the app is closed, so that nobody loses what they are typing.
      registerType: 'prompt',
      strategies: 'injectManifest',
      srcDir: 'src',
      filename: 'sw.ts',
      integration: {
        configureCustomSWViteBuild(config) {
          config.logLevel = 'error'
        },
      },
      injectManifest: {
        manifestTransforms: [withDigests],
        globPatterns: ['**/*.{js,css,html,svg,png,wasm,json,webmanifest}'],
        // Large, and few phones need it.
        globIgnores: ['**/zxing_reader*'],
      },
      manifest: {
        id: '/',
        name: appIdentity.productName,
        short_name: appIdentity.productName,
        description: appIdentity.tagline,
        lang: 'id',
        display: 'standalone',
        orientation: 'any',
        theme_color: palette.light.background.default,
        background_color: palette.light.background.default,
        icons: [
          { src: 'icon.svg', sizes: 'any', type: 'image/svg+xml', purpose: 'any' },
          { src: 'icon-512.png', sizes: '512x512', type: 'image/png', purpose: 'any' },
          { src: 'icon-512.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
          { src: 'icon-192.png', sizes: '192x192', type: 'image/png', purpose: 'any' },
        ],
      },
    }),
  ],
})
