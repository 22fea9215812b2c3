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

// Parts that are smaller join the one whose pages are most alike.
const SMALL_BYTES = 20_000

/**
 * Every file costs a phone a request and a look into its cache. What a start needs comes in one file
 * for each of its steps, with all that they import; small modules that pages share come together.
 */
const joinedFiles = (...steps: RegExp[]) => ({
  output: {
    chunkFileNames: ({ name }: { name: string }) =>
      `assets/${name.startsWith('shared~') ? 'shared' : '[name]'}-[hash].js`,
    // Files that need each other would otherwise run before what they need.
    strictExecutionOrder: true,
    codeSplitting: {
      groups: [
        ...steps.map((test, index) => ({ name: `start-${index + 1}`, test, priority: 9 - index })),
        {
          name: 'shared',
          minShareCount: 2,
          entriesAware: true,
          entriesAwareMergeThreshold: SMALL_BYTES,
        },
      ],
    },
  },
})

export default defineConfig({
  define: { BRAND_PALETTE: JSON.stringify(palette) },
  worker: {
    format: 'es',
    rolldownOptions: joinedFiles(
      /\/src\/core\.worker\.ts$/,
      // What every start asks for.
      /\/src\/(app\/app-api|admin\/sign-in\/api)\.ts$/,
    ),
  },
  optimizeDeps: {
    // All pages and the worker: what is found late makes the development server reload.
    entries: ['src/**/*.tsx', 'src/core.worker.ts'],
    exclude: ['@sqlite.org/sqlite-wasm'],
  },
  build: {
    target: 'es2023',
    // The first screen comes in one file.
    chunkSizeWarningLimit: 700,
    rolldownOptions: joinedFiles(
      /\/src\/ui\/core-connection\.ts$|vite\/preload-helper/,
      /\/src\/app\/screens\/Root\.tsx$/,
    ),
  },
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
      // The first screen loads while the core still starts.
      name: 'first-screen-preload',
      transformIndexHtml: {
        order: 'post',
        handler(_, { bundle = {} }) {
          const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
          const first = chunks.find(({ moduleIds }) =>
            moduleIds.some((id) => id.endsWith('/src/app/screens/Root.tsx')),
          )
          return [...(first ? [first.fileName, ...first.imports] : [])].map((file) => ({
            tag: 'link',
            attrs: { rel: 'modulepreload', crossorigin: true, href: `/${file}` },
          }))
        },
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
      // `platform/keep-offline.ts` does it, and again where the line broke.
      injectRegister: null,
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
