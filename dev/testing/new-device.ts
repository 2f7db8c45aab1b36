/** Runs before each file of browser tests, which otherwise meets what the one before has stored. */
localStorage.clear();
sessionStorage.clear();
