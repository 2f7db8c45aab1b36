export * from './skins';
