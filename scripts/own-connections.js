const { withMainApplication } = require("expo/config-plugins");

const START = "    loadReactNative(this)\n";
const HTTP_1 = `    com.facebook.react.modules.network.OkHttpClientProvider.setOkHttpClientFactory {
      com.facebook.react.modules.network.OkHttpClientProvider.createClientBuilder(this)
        .protocols(listOf(okhttp3.Protocol.HTTP_1_1))
        .build()
    }
`;

/**
 * Keeps the app on HTTP/1.1. Over HTTP/2 all requests to a server share one connection. If that dies
 * unnoticed, as on the way from one cell to the next, every new request uses it all the same, until Android
 * gives it up after a quarter of an hour. Over HTTP/1.1 a request that is given up closes its connection, and
 * the next one opens another.
 */
module.exports = (config) =>
  withMainApplication(config, ({ modResults, ...project }) => {
    const contents = modResults.contents.replace(START, HTTP_1 + START);
    if (contents === modResults.contents) {
      throw new Error("The generated project starts in a new way: mend scripts/own-connections.js.");
    }
    return { ...project, modResults: { ...modResults, contents } };
  });
