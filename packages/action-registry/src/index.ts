export * from './define';
export * from './json-schema';
