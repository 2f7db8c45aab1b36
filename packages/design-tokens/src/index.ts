export * from './icons';
export * from './motion';
export * from './skins';
